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

/** The sessions of one working directory. Each message sends this list to the machine. */
export const projectSessionList = (sessions: readonly Session[], workDir: string) =>
  filterManagerSubstrateSessions(sessions)
    .filter((session) => session.workDir === workDir && session.agentType !== 'manager')
    .slice(0, MOST_SESSIONS)
    .map(
      (session) =>
        Object.fromEntries(FIELDS.map((field) => [field, session[field]])) as ProjectedSession,
    );
