import type { DesktopMachineListSurface } from '@/desktop/machines/machineInventory';
import { isServiceRunning } from '@/desktop/machines/thisComputer/localService';
import { type AgentStatusKind, getAgentStatusKind } from '@/machines/agents/installedAgents';
import type { MachineAgentInfo } from '@/model/machine/machine';
import type { DesktopControlStatus } from '@/platform/desktopHost/bridge';

export type DesktopMachineDetailSurface =
  | { kind: 'loading' | 'missing' | 'forbidden' | 'offline' | 'error' }
  /** The machine is known already, so it is shown whatever happens to the list. */
  | { kind: 'content'; notice: 'offline' | 'error' | null };

export function resolveDesktopMachineDetailSurface(
  isFound: boolean,
  list: DesktopMachineListSurface,
): DesktopMachineDetailSurface {
  if (list === 'forbidden') return { kind: 'forbidden' };
  const trouble = list === 'offline' || list === 'error' ? list : null;
  if (isFound) return { kind: 'content', notice: trouble };
  return { kind: trouble ?? (list === 'initial-loading' ? 'loading' : 'missing') };
}

/**
 * Tells whether the machine's client is upgraded by its own command line ("cli"), which can be started from
 * here. On this computer this is so only for a client that the user has installed.
 */
export function resolveDesktopMachineUpdateOwner(known: {
  machineId: string;
  status: DesktopControlStatus | null;
  source: { kind: string } | null;
}): 'cli' | 'unknown' {
  const { machineId, status, source } = known;
  if (!status?.machineId) return 'unknown';
  if (status.machineId !== machineId) return 'cli';
  const launcher = isServiceRunning(status) ? status.launcher : source?.kind;
  return launcher === 'global-cli' ? 'cli' : 'unknown';
}

export type DesktopMachineResourceStatus = AgentStatusKind | 'unknown' | 'unavailable';

export function resolveDesktopMachineResourceStatus(seen: {
  relayConnected: boolean;
  machineOnline: boolean;
  info: MachineAgentInfo | undefined;
}): DesktopMachineResourceStatus {
  if (!seen.relayConnected) return 'unknown';
  return seen.machineOnline ? getAgentStatusKind(true, seen.info) : 'unavailable';
}
