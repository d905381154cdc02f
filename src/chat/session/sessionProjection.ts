import type { Session } from '@/model/session/session';
import { filterManagerSubstrateSessions } from '@/model/session/sessionList';

const MOST_SESSIONS = 80;

const FIELDS = [
  'id',
  'machineId',
  'userId',
  'agentType',
  'agentSessionId',
  'modelId',
  'managerDefaultWorkerAgentType',
  'managerDefaultWorkerModelId',
  'title',
  'status',
  'workDir',
  'lastMessagePreview',
  'lastActivityAt',
  'createdAt',
  'updatedAt',
  'deletedAt',
  'machineName',
  'ownerName',
  'ownerPhone',
  'ownerEmail',
  'canManage',
  'sharedMachineSession',
  'activity',
  'externalChannel',
] as const;

type ProjectedSession = Pick<Session, (typeof FIELDS)[number]>;

/**
 * The machine's sessions in one working directory. Each message sends this list to the machine. Another machine may have a
 * directory with the same path, and may belong to a colleague, who must not get to know its sessions.
 */
export const projectSessionList = (
  sessions: readonly Session[],
  place: { machineId?: string; workDir: string },
) =>
  filterManagerSubstrateSessions(sessions)
    .filter(({ machineId, workDir }) => machineId === place.machineId && workDir === place.workDir)
    .filter(({ agentType }) => agentType !== 'manager')
    .slice(0, MOST_SESSIONS)
    .map(
      (session) =>
        Object.fromEntries(FIELDS.map((field) => [field, session[field]])) as ProjectedSession,
    );
