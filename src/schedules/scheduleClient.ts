import { type ReadList, readList } from '@/model/read/answers';
import { readSchedule } from '@/model/read/readSchedule';
import type { Schedule, ScheduleAction, ScheduleChanges } from '@/model/session/schedule';
import {
  authApi,
  type ChangeAccount,
  changeAccount,
  type ReadCall,
} from '@/service/http/httpClient';

/** Selects the tasks of a session, of a room, or of a session in a room. */
export interface ScheduleScope {
  sessionId?: string;
  roomId?: string;
}

export type ScheduleClient = ReturnType<typeof createScheduleClient>;

/**
 * The newest version of a task. A task that is missing in the list was deleted. But if the list had
 * unreadable records, the task may be among them, so it stays as it is.
 */
export const newestOf = (task: Schedule, read: ReadList<Schedule>): Schedule =>
  read.find(({ id }) => id === task.id) ?? (read.dropped ? task : { ...task, state: 'deleted' });

/** Whether the task already has the state and texts that a change asks for. */
export function hasChanges(
  task: Schedule,
  action: ScheduleAction,
  { prompt, timeDescription }: ScheduleChanges = {},
): boolean {
  if (action === 'delete') return task.state === 'deleted';
  if (action !== 'update') return task.state === (action === 'pause' ? 'paused' : 'active');
  if (task.prompt !== prompt) return false;
  if (timeDescription === undefined) return true;
  return task.rule.kind === 'once'
    ? task.rule.at === Date.parse(timeDescription)
    : task.timeDescription === timeDescription;
}

export function createScheduleClient(call: ReadCall, change: ChangeAccount) {
  const client = {
    async list({ sessionId, roomId }: ScheduleScope): Promise<ReadList<Schedule>> {
      const query = new URLSearchParams({
        ...(sessionId && { sessionId }),
        ...(roomId && { roomId }),
      });
      return readList(await call(`/schedules?${query}`), 'tasks', readSchedule);
    },

    /** Fails if another device has changed the task first. */
    async mutate(task: Schedule, action: ScheduleAction, changes?: ScheduleChanges): Promise<void> {
      const { sessionId, id, version } = task;
      await change(
        (send) => send('POST /schedules', {}, { ...changes, sessionId, id, version, action }),
        {
          isMade: async () =>
            hasChanges(newestOf(task, await client.list({ sessionId })), action, changes),
        },
      );
    },
  };
  return client;
}

export const scheduleClient = createScheduleClient(authApi, changeAccount);
