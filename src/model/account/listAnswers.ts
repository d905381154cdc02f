import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { deepEqual } from '@/model/value/deepEqual';

export type AccountList = 'machines' | 'projects' | 'sessions' | 'rooms' | 'agents';

/**
 * Whether the service has answered a request for a list since the sign-in. Before its first answer, an
 * empty list on this device does not mean that the account has nothing. After a failure, the person can
 * ask again.
 */
export type ListAnswer = 'awaited' | 'failed' | 'answered';

export type ListAnswers = Record<AccountList, ListAnswer>;

export const allListsAre = (answer: ListAnswer): ListAnswers => ({
  machines: answer,
  projects: answer,
  sessions: answer,
  rooms: answer,
  agents: answer,
});

export const listAnswers = createStore<ListAnswers>()(() => allListsAre('awaited'));

/** While the app is connected, it asks for each list more often than this. */
const LATELY_MS = 60_000;
const toldAt = new Map<AccountList, number>();

/** Whether the list on this device is up to date. After the app has slept it may not be. */
export const wasToldLately = (list: AccountList): boolean =>
  Date.now() - (toldAt.get(list) ?? 0) < LATELY_MS;

/**
 * For a lost relay connection. Changes can then be missed, so no list counts as up to date until the
 * service answers again.
 */
export const doubtLists = (): void => toldAt.clear();

/** A failure after the first answer changes nothing: the list on this device stays usable. */
export function noteListAnswer(list: AccountList, answer: 'failed' | 'answered'): void {
  if (answer === 'answered') toldAt.set(list, Date.now());
  const held = listAnswers.getState()[list];
  if (held !== 'answered' && held !== answer) listAnswers.setState({ [list]: answer });
}

/**
 * The answer for a screen that is made of several lists. Only with "answered" may the screen say that
 * there is nothing: then the service has answered for all of them.
 */
export function answerOf(
  lists: readonly AccountList[],
  answers: ListAnswers = listAnswers.getState(),
): ListAnswer {
  const told = lists.map((list) => answers[list]);
  if (told.includes('failed')) return 'failed';
  return told.includes('awaited') ? 'awaited' : 'answered';
}

export const useListAnswer = (...lists: AccountList[]): ListAnswer =>
  useStore(listAnswers, (answers) => answerOf(lists, answers));

/** For a person who asks again. Lists whose request had failed count as awaited. */
export function awaitFailedLists(lists: readonly AccountList[]): void {
  const held = listAnswers.getState();
  const failed = lists.filter((list) => held[list] === 'failed');
  if (failed.length === 0) return;
  listAnswers.setState(Object.fromEntries(failed.map((list) => [list, 'awaited'])));
}

/** Takes over the answers that the desktop host reports to this window. */
export function takeListAnswers(answers: ListAnswers): void {
  if (!deepEqual(answers, listAnswers.getState())) listAnswers.setState(answers);
}

/** For a change of the account: nobody has asked for the next account's lists yet. */
export function forgetListAnswers(): void {
  doubtLists();
  takeListAnswers(allListsAre('awaited'));
}
