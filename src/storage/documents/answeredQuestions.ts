import { accountDocument, withNote } from '@/storage/documents/accountDocument';

/** The answered questions by the ids of their messages. */
const answered = accountDocument<boolean>(
  'vantorel:answeredQuestions:v1',
  (value) => value === true || null,
);

export const hydrateAnsweredQuestions = answered.hydrate;
export const subscribeAnsweredQuestions = answered.subscribe;
export const clearAnsweredQuestionsAccount = answered.clearAccount;

/** Whether this device has answered the question, or has heard from the machine that it is over. */
export const isQuestionAnswered = (accountId: string, messageId: string): boolean =>
  !!answered.get()[accountId]?.[messageId];

export const noteQuestionAnswered = (accountId: string, messageId: string): void =>
  answered.update((document) => withNote(document, accountId, messageId, true));
