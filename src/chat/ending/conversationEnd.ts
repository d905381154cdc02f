import type { TFunction } from 'i18next';
import { delay } from '@/model/async/delay';
import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import { isAliveSchedule, type Schedule } from '@/model/session/schedule';
import { sessionById } from '@/model/stores/sessionsStore';
import type { ScheduleClient } from '@/schedules/scheduleClient';
import { countWorkersAtWork } from './workersAtWork';

// What ends with a conversation. The agent may be working when its conversation ends, and scheduled tasks would start
// the agent again later, although the person has ended the conversation.
//
// "Delete session", "Delete agent" and "Start over" ask the question of step 1, and then only delete: service and machines
// end the work of deleted sessions themselves (`endingSchedules.ts`). "Leave group" follows all these steps:
//
//     1. The question names the running task, and the numbers of scheduled tasks and of workers that still work
//        (`readOpenWork`, `describeOpenWork`).
//     2. After "yes", the conversation ends. If this is refused, its work goes on.
//     3. The running task is stopped, and then the scheduled tasks are deleted (`endOpenWork`).
//     4. If the service has not confirmed step 3, the person reads what may still run (`describeLeftWork`).
//
// If the app is closed after step 2, or a machine can't be reached, the agents that have left a room are remembered, and
// step 3 is done later (`rooms/agents/roomExit.ts`). Workers are not stopped: they have conversations of their own.

type Schedules = Pick<ScheduleClient, 'list' | 'mutate'>;

/** What would go on in conversations after their end. Null is what could not be found out in time. */
export interface OpenWork {
  isRunning?: boolean | null;
  /** The number of scheduled tasks. */
  schedules: number | null;
  /** The number of workers that still work, or wait for an answer. */
  workers?: number | null;
}

export const NO_OPEN_WORK: OpenWork = { schedules: 0 };

/** What may still run after a conversation has ended, because a stop or a deletion was not confirmed. */
export type LeftWork = readonly ('run' | 'schedules')[];

/**
 * The question appears after this time, even if the number of scheduled tasks is not known yet. A longer wait looks as
 * if the press had done nothing.
 */
const QUESTION_DELAY_MS = 800;

/** After this time, the deletion of the scheduled tasks counts as not confirmed. */
const DELETION_MS = 10_000;

/**
 * The scheduled tasks are read and deleted again if the first answer was lost, or if another device has changed a task at
 * the same time.
 */
const TRIES = 2;

interface FoundSchedules {
  tasks: Schedule[];
  /** How many other tasks there are that this version of the app can't read, and so can't delete. */
  unreadable: number;
}

/** Finds the scheduled tasks that will still run. Fails if the service does not answer. */
export async function findSchedules(
  sessionIds: readonly string[],
  { list }: Schedules,
): Promise<FoundSchedules> {
  // The service does not know draft sessions.
  const known = sessionIds.filter((id) => sessionById(id)?.localCreationState !== 'draft');
  const lists = await Promise.all(
    known.map((sessionId) =>
      list({ sessionId }).catch((error): Awaited<ReturnType<typeof list>> => {
        // The service has deleted the session, or the session is not the person's own.
        if (isDenied(error)) return [];
        throw error;
      }),
    ),
  );
  return {
    tasks: lists.flat().filter(isAliveSchedule),
    unreadable: lists.reduce((sum, { dropped = 0 }) => sum + dropped, 0),
  };
}

/** Returns the answer, or null if it fails or takes longer than the question can wait. */
export const inTime = <Answer>(answer: Promise<Answer>): Promise<Answer | null> =>
  Promise.race([answer.catch(() => null), delay(QUESTION_DELAY_MS).then(() => null)]);

/**
 * Reads what the question about ending these conversations has to name. Never fails. `isRunning` is the answer to the
 * question whether a task runs. Leave it out if the end of the conversations does not stop a running task.
 */
export async function readOpenWork(
  sessionIds: readonly string[],
  schedules: Schedules,
  isRunning: Promise<boolean | null> = Promise.resolve(false),
): Promise<OpenWork> {
  const count = findSchedules(sessionIds, schedules).then(
    ({ tasks, unreadable }) => tasks.length + unreadable,
  );
  const [isRunningInTime, countInTime, workers] = await Promise.all([
    inTime(isRunning),
    inTime(count),
    inTime(countWorkersAtWork(sessionIds)),
  ]);
  return { isRunning: isRunningInTime, schedules: countInTime, workers };
}

/** Returns whether all scheduled tasks of these conversations are certainly deleted. */
async function deleteSchedules(
  sessionIds: readonly string[],
  schedules: Schedules,
): Promise<boolean> {
  for (let attempt = 0; attempt < TRIES; attempt++) {
    const found = await findSchedules(sessionIds, schedules).catch(() => null);
    if (!found) continue;
    const results = await Promise.all(
      found.tasks.map((task) =>
        schedules.mutate(task, 'delete').then(
          () => 'deleted',
          (error) => (isRefusal(error, 'CONFLICT') ? 'changed' : 'unconfirmed'),
        ),
      ),
    );
    if (found.unreadable > 0 || results.includes('unconfirmed')) return false;
    if (!results.includes('changed')) return true;
  }
  return false;
}

/**
 * Ends everything that would go on in these conversations. Never fails, but returns what may still run. `stopRun`
 * returns whether the running task has certainly stopped.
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
    isRunning === null ? t('ending_stops_run_unknown') : isRunning && t('ending_stops_run'),
    schedules === null
      ? t('ending_deletes_schedules_unknown')
      : schedules > 0 && t('ending_deletes_schedules', { count: schedules }),
    workers === null
      ? t('ending_leaves_workers_unknown')
      : workers > 0 && t('ending_leaves_workers', { count: workers }),
  ];
  return sentences.filter(Boolean).join('\n');
}

export const describeLeftWork = (t: TFunction, left: LeftWork): string =>
  left.map((work) => t(`ending_left_${work}`)).join('\n');
