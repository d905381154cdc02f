import * as read from '@/model/read/fields';
import type { SessionActivity } from '@/model/session/session';
import { accountDocument, withNote } from '@/storage/documents/accountDocument';

/** The last report of a run that its machine has lost, for example because the computer was restarted. */
export type LostRun = Pick<SessionActivity, 'runId' | 'updatedAt'>;

const readLostRun = read.record<LostRun>({ runId: read.id, updatedAt: read.time });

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
  { runId, updatedAt }: LostRun,
): void =>
  lost.update((document) => withNote(document, accountId, sessionId, { runId, updatedAt }));
