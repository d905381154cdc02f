import { isViewOnly } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { hasProjectFsOpaqueCapability, parseProjectFsOpenParams } from './projectFsProtocol';

export interface ProjectFsContext {
  accountId: string | null;
  machine: Pick<
    Machine,
    'id' | 'online' | 'role' | 'permission' | 'daemonInstallationId' | 'sessionSyncCapabilities'
  > | null;
  project: Pick<Project, 'machineId' | 'fileBrowserRef'> | null;
}

type ResolvedContext =
  | { availability: 'unavailable' | 'permission_denied' | 'offline' }
  | { availability: 'ready'; machineId: string; projectRef: string };

export type ProjectFsAvailability = ResolvedContext['availability'];

/** Decides whether a project's files can be requested now, and if not, why. */
export function resolveContext({ accountId, machine, project }: ProjectFsContext): ResolvedContext {
  const projectRef = project?.fileBrowserRef;
  const canBrowse =
    machine?.daemonInstallationId && hasProjectFsOpaqueCapability(machine.sessionSyncCapabilities);
  if (!accountId || !canBrowse || project?.machineId !== machine.id) {
    return { availability: 'unavailable' };
  }
  if (!projectRef || !parseProjectFsOpenParams({ projectRef })) {
    return { availability: 'unavailable' };
  }
  if (isViewOnly(machine)) return { availability: 'permission_denied' };
  if (!machine.online) return { availability: 'offline' };
  return { availability: 'ready', machineId: machine.id, projectRef };
}
