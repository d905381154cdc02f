import type { DesktopMachineListSurface } from '@/desktop/machines/machineInventory';
import { isServiceRunning } from '@/desktop/machines/thisComputer/localService';
import { type AgentStatusKind, getAgentStatusKind } from '@/machines/agents/installedAgents';
import type { MachineAgentInfo } from '@/model/machine/machine';
import type { DesktopControlStatus } from '@/platform/desktopHost/bridge';

export type DesktopMachineDetailSurface =
  | { kind: 'loading' | 'missing' | 'forbidden' | 'offline' | 'error' }
  /** The machine is known, so it is shown even if the list can't be loaded. */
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
 * Returns "cli" if the person can start the upgrade of the machine's client from this window. For this
 * computer, that is possible only if the client was installed independently of the desktop app.
 */
export function resolveDesktopMachineUpdateOwner(known: {
  machineId: string;
  status: DesktopControlStatus | null;
  source: { kind: string } | null;
}): 'cli' | 'unknown' {
  const { machineId, status, source } = known;
  // Nobody knows which machine is this computer.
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
