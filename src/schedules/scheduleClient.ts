import { type ReadList, readList } from '@/model/read/answers';
import { readSchedule } from '@/model/read/readSchedule';
import type { Schedule, ScheduleAction, ScheduleChanges } from '@/model/session/schedule';
import {
  authApi,
  type ChangeAccount,
  changeAccount,
  type ReadCall,
} from '@/service/http/httpClient';
import type { SentScheduleChanges } from '@/storage/documents/scheduleDrafts';
import { instantOf, scheduleEditTime } from './scheduleTime';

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

/**
 * Whether the task already has the state and texts that a change asks for.
 *
 * The service may write a time in its own words: "daily at 10" becomes "Every day at 10:00". So with `before`, any
 * new time counts as the one that was sent. Leave `before` out if the service has refused the change, because the
 * new time is then another device's.
 */
export function hasChanges(
  task: Schedule,
  action: ScheduleAction,
  { prompt, timeDescription, before }: SentScheduleChanges = {},
): boolean {
  if (action === 'delete') return task.state === 'deleted';
  if (action !== 'update') return task.state === (action === 'pause' ? 'paused' : 'active');
  if (task.prompt !== prompt) return false;
  if (timeDescription === undefined || task.timeDescription === timeDescription) return true;
  const at = instantOf(timeDescription);
  if (at !== null && task.rule.kind === 'once') return task.rule.at === at;
  return !!before && task.version !== before.version && scheduleEditTime(task) !== before.time;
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
          isMade: async (wasRefused) => {
            const newest = newestOf(task, await client.list({ sessionId }));
            const before = wasRefused ? undefined : { version, time: scheduleEditTime(task) };
            return hasChanges(newest, action, { ...changes, before });
          },
        },
      );
    },
  };
  return client;
}

export const scheduleClient = createScheduleClient(authApi, changeAccount);
