/*
 * Reduces the records of an account, a machine and a project to one decision: which scope requests
 * may use, or the reason why there is none. The conditions are checked in a fixed order, and the
 * first that fails gives the reason. The result also carries a key built from the fields that
 * matter, so that a caller can notice a relevant change by comparing strings.
 */
import { isViewOnly } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { hasProjectFsOpaqueCapability } from './projectFsProtocol';
import type { ProjectFsAvailability, ProjectFsUnavailableReason } from './projectFsState';

export interface ProjectFsContext {
  accountId: string | null;
  /** Increased by the caller whenever the signed-in account changes. */
  authGeneration: number;
  machine: Pick<
    Machine,
    'id' | 'online' | 'role' | 'permission' | 'daemonInstallationId' | 'sessionSyncCapabilities'
  > | null;
  project: Pick<Project, 'id' | 'machineId' | 'fileBrowserRef'> | null;
}

export interface ProjectFsActiveScope {
  key: string;
  accountId: string;
  authGeneration: number;
  machineId: string;
  projectId: string;
  projectRef: string;
  daemonInstallationId: string;
  machineOnline: boolean;
}

interface ResolvedContext {
  /** If the key changes, other requests are allowed than before, and running requests end. */
  contextKey: string;
  /** Null if no request is allowed. */
  active: ProjectFsActiveScope | null;
  availability: ProjectFsAvailability;
  unavailableReason: ProjectFsUnavailableReason | null;
}

/**
 * Keeps neighbouring fields apart: without it, "a" and "bc" would give the same key as "ab" and
 * "c".
 */
const SEPARATOR = '\u0001';

/** Decides whether a project's files can be browsed now, and if not, why. */
export function resolveContext(context: ProjectFsContext): ResolvedContext {
  const { accountId, authGeneration, machine, project } = context;
  const projectRef = project?.fileBrowserRef;
  const daemonInstallationId = machine?.daemonInstallationId;
  // Enters only the keys of blocked contexts. An active scope is reached only if this is true, so
  // its key needs no such part.
  const isCapable = hasProjectFsOpaqueCapability(machine?.sessionSyncCapabilities);
  const key = [
    accountId,
    authGeneration,
    machine?.id,
    project?.id,
    projectRef,
    daemonInstallationId,
    machine?.online ? 1 : 0,
    machine?.role ?? 'owner',
    machine?.permission,
  ].join(SEPARATOR);

  // "permission_denied" is an availability of its own. All other reasons mean "unavailable".
  const blocked = (reason: ProjectFsUnavailableReason | 'permission_denied'): ResolvedContext => ({
    contextKey: [reason, key, isCapable ? 1 : 0].join(SEPARATOR),
    active: null,
    availability: reason === 'permission_denied' ? reason : 'unavailable',
    unavailableReason: reason === 'permission_denied' ? null : reason,
  });
  // This also covers a missing project, whose `machineId` is undefined and so never equals the
  // machine's id.
  if (!accountId || !machine || project?.machineId !== machine.id) return blocked('missing_scope');
  if (!projectRef) return blocked('missing_project_ref');
  if (!isCapable) return blocked('capability_required');
  if (!daemonInstallationId) return blocked('missing_daemon_identity');
  // Checked last, so a view-only machine without the capability reports 'capability_required'.
  if (isViewOnly(machine)) return blocked('permission_denied');
  // An offline machine is not blocked like the cases above: it keeps an active scope, with
  // `machineOnline` false.
  return {
    contextKey: key,
    active: {
      key,
      accountId,
      authGeneration,
      machineId: machine.id,
      projectId: project.id,
      projectRef,
      daemonInstallationId,
      machineOnline: machine.online,
    },
    availability: machine.online ? 'ready' : 'offline',
    unavailableReason: null,
  };
}
