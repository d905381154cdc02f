import { persistentMap } from '@/storage/documents/persistentMap';

/** For each account, the ids of the messages with the answered questions, newest answer first. */
type AnsweredQuestions = Readonly<Record<string, readonly string[]>>;

/** Far more than the questions that agents can have open at once. */
const MAX_IDS = 300;

const answered = persistentMap<AnsweredQuestions>({
  key: 'vantorel:answeredQuestions:v1',
  parse: (stored) =>
    Object.fromEntries(
      Object.entries(stored).map(([accountId, ids]) => [
        accountId,
        Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [],
      ]),
    ),
});

export const hydrateAnsweredQuestions = answered.hydrate;
export const subscribeAnsweredQuestions = answered.subscribe;
export const clearAllAnsweredQuestions = answered.clear;

export const clearAnsweredQuestionsAccount = (accountId: string): void =>
  answered.update(({ [accountId]: _, ...others }) => others);

/** Whether this device has answered the question, or has heard from the machine that it is over. */
export const isQuestionAnswered = (accountId: string, messageId: string): boolean =>
  !!answered.get()[accountId]?.includes(messageId);

export const noteQuestionAnswered = (accountId: string, messageId: string): void =>
  answered.update((document) => {
    const known = (document[accountId] ?? []).filter((id) => id !== messageId);
    return { ...document, [accountId]: [messageId, ...known].slice(0, MAX_IDS) };
  });
