import type { TFunction } from 'i18next';
import { delay } from '@/model/async/delay';
import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import type { ReadList } from '@/model/read/answers';
import { isAliveSchedule, type Schedule } from '@/model/session/schedule';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import type { ScheduleClient } from '@/schedules/scheduleClient';
import { countWorkersAtWork } from './workersAtWork';

// What ends with a conversation. The agent may be working when its conversation ends, and scheduled tasks would start
// the agent again later, although no screen shows the conversation any more. So "Delete session", "Delete agent",
// "Leave group" and "Start over" all follow these steps:
//
//     1. The question names the running task, and the numbers of scheduled tasks and of workers that still work
//        (`readOpenWork`, `describeOpenWork`).
//     2. After "yes", the running task is stopped, and then the scheduled tasks are deleted (`endOpenWork`).
//     3. The conversation ends, even if step 2 was not confirmed.
//     4. If it was not, the person reads what may still run (`describeLeftWork`).
//
// Only "Leave group" has to stop a running task: "Start over" is refused while a task runs, and machines clean up after
// deleted sessions. "Start over" deletes the scheduled tasks only once the new conversation is bound to the room. Workers
// are not stopped: they have conversations of their own.

type Schedules = Pick<ScheduleClient, 'list' | 'mutate'>;

/** What would go on in conversations after their end. */
export interface OpenWork {
  isRunning?: boolean;
  /** The number of scheduled tasks. Null if the service has not answered in time. */
  schedules: number | null;
  /** The number of workers that still work, or wait for an answer. */
  workers?: number;
}

/** What may still run after a conversation has ended, because a stop or a deletion was not confirmed. */
export type LeftWork = readonly ('run' | 'schedules')[];

/**
 * The question appears after this time, even if the number of scheduled tasks is not known yet. A longer wait looks as
 * if the press had done nothing.
 */
const QUESTION_DELAY_MS = 800;

/** The conversation ends after this time, even if the deletion of its scheduled tasks is not confirmed yet. */
const DELETION_MS = 10_000;

/**
 * The scheduled tasks are read and deleted again if the first answer was lost, or if another device has changed a task at
 * the same time.
 */
const TRIES = 2;

const isDraft = (sessionId: string): boolean =>
  useSessionsStore
    .getState()
    .sessions.some(
      ({ id, localCreationState }) => id === sessionId && localCreationState === 'draft',
    );

/** The scheduled tasks that will still run. Fails if the service does not answer. */
async function findSchedules(
  sessionIds: readonly string[],
  { list }: Schedules,
): Promise<ReadList<Schedule>> {
  // The service does not know draft sessions.
  const known = sessionIds.filter((sessionId) => !isDraft(sessionId));
  const lists = await Promise.all(
    known.map((sessionId) =>
      list({ sessionId }).catch((error): ReadList<Schedule> => {
        // The service has deleted the session, or it is not the person's own.
        if (isDenied(error)) return [];
        throw error;
      }),
    ),
  );
  const dropped = lists.reduce((sum, read) => sum + (read.dropped ?? 0), 0);
  return Object.assign(lists.flat().filter(isAliveSchedule), dropped && { dropped });
}

/** Reads what the question about ending these conversations has to name. Never fails. */
export async function readOpenWork(
  sessionIds: readonly string[],
  schedules: Schedules,
  isRunning = false,
): Promise<OpenWork> {
  const count = findSchedules(sessionIds, schedules).then(
    ({ length, dropped = 0 }) => length + dropped,
    () => null,
  );
  const [known, workers] = await Promise.all([
    Promise.race([count, delay(QUESTION_DELAY_MS).then(() => null)]),
    countWorkersAtWork(sessionIds).catch(() => 0),
  ]);
  return { isRunning, schedules: known, workers };
}

/** Returns whether all scheduled tasks of these conversations are certainly deleted. */
async function deleteSchedules(
  sessionIds: readonly string[],
  schedules: Schedules,
  tries = TRIES,
): Promise<boolean> {
  const tasks = await findSchedules(sessionIds, schedules).catch(() => null);
  const again = () => tries > 1 && deleteSchedules(sessionIds, schedules, tries - 1);
  if (!tasks) return again();
  const failures = await Promise.all(
    tasks.map((task) =>
      schedules.mutate(task, 'delete').then(
        () => null,
        (error) => (isRefusal(error, 'CONFLICT') ? 'changed' : 'unconfirmed'),
      ),
    ),
  );
  if (tasks.dropped || failures.includes('unconfirmed')) return false;
  return failures.includes('changed') ? again() : true;
}

/**
 * Ends everything that would go on in these conversations. Never fails: the conversations end all the same, and the
 * person reads what may still run. `stopRun` returns whether the running task has certainly stopped.
 */
export async function endOpenWork(
  sessionIds: readonly string[],
  schedules: Schedules,
  stopRun: () => Promise<boolean> = async () => true,
): Promise<LeftWork> {
  // The running task comes first, because it may create scheduled tasks.
  const isStopped = await stopRun();
  const areDeleted = await Promise.race([
    deleteSchedules(sessionIds, schedules),
    delay(DELETION_MS).then(() => false),
  ]);
  return [...(isStopped ? [] : ['run' as const]), ...(areDeleted ? [] : ['schedules' as const])];
}

/** Adds to a question's text what ends with the conversation. */
export function describeOpenWork(
  t: TFunction,
  { isRunning, schedules, workers = 0 }: OpenWork,
  text = '',
): string {
  const sentences = [
    text,
    isRunning && t('ending_stops_run'),
    schedules === null
      ? t('ending_deletes_schedules_unknown')
      : schedules > 0 && t('ending_deletes_schedules', { count: schedules }),
    workers > 0 && t('ending_leaves_workers', { count: workers }),
  ];
  return sentences.filter(Boolean).join('\n');
}

export const describeLeftWork = (t: TFunction, left: LeftWork): string =>
  left.map((work) => t(`ending_left_${work}`)).join('\n');
