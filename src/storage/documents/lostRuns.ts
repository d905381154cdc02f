import * as read from '@/model/read/fields';
import type { SessionActivity } from '@/model/session/session';
import { accountDocument, withNote } from '@/storage/documents/accountDocument';

/** The last report of a run that its machine has lost, for example because the computer was restarted. */
export interface LostRun extends Pick<SessionActivity, 'runId' | 'updatedAt'> {
  /**
   * Whether the machine has continued the run after all. `updatedAt` is still needed then: the conversation marks all
   * unfinished tasks that were begun before this time.
   */
  isContinued?: boolean;
}

const readLostRun = read.record<LostRun>({
  runId: read.id,
  updatedAt: read.time,
  isContinued: read.flag,
});

/** The latest lost run of each session, by the session's id. */
const lost = accountDocument<LostRun>(
  'vantorel:lostRuns:v1',
  (value) => readLostRun(value) ?? null,
);

export const hydrateLostRuns = lost.hydrate;
export const subscribeLostRuns = lost.subscribe;
export const clearLostRunsAccount = lost.clearAccount;

export const lostRunOf = (accountId: string, sessionId: string): LostRun | undefined =>
  lost.get()[accountId]?.[sessionId];

export const noteLostRun = (
  accountId: string,
  sessionId: string,
  { runId, updatedAt, isContinued }: LostRun,
): void =>
  lost.update((document) =>
    withNote(document, accountId, sessionId, { runId, updatedAt, isContinued }),
  );
