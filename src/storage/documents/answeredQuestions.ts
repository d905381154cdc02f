import { accountDocument } from '@/storage/documents/accountDocument';

/** Far more than the questions that agents can have open at once. */
const MAX_QUESTIONS = 300;

/** The answered questions by the ids of their messages, newest answer last. */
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
  answered.update((document) => {
    const { [messageId]: _, ...others } = document[accountId] ?? {};
    const questions = Object.entries({ ...others, [messageId]: true }).slice(-MAX_QUESTIONS);
    return { ...document, [accountId]: Object.fromEntries(questions) };
  });
