import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { startStopwatch } from '@/model/async/stopwatch';
import { deepEqual } from '@/model/value/deepEqual';

export type AccountList = 'machines' | 'projects' | 'sessions' | 'rooms' | 'agents';

/**
 * Whether the service has sent a list since the sign-in. Unless this is "answered", an empty list on this device does
 * not mean that the account has nothing. After "failed", the screen offers to try again. After "refused", which only
 * happens with the machines, the screen says that the account may not see them.
 */
export type ListAnswer = 'awaited' | 'failed' | 'refused' | 'answered';

export type ListAnswers = Record<AccountList, ListAnswer>;

export const allListsAre = (answer: ListAnswer): ListAnswers => ({
  machines: answer,
  projects: answer,
  sessions: answer,
  rooms: answer,
  agents: answer,
});

export const listAnswers = createStore<ListAnswers>()(() => allListsAre('awaited'));

/** How long a list counts as up to date. A connected app asks for each list more often. */
const FRESH_MS = 60_000;
/** How long ago the service has sent each list. */
const ages = new Map<AccountList, () => number>();

/** Whether the service has sent this list recently. False after the device has slept, for example. */
export const isListFresh = (list: AccountList): boolean =>
  (ages.get(list)?.() ?? FRESH_MS) < FRESH_MS;

/** The lists that the service has sent since the relay connection was last lost. Later changes arrive as events. */
export const followedLists = createStore<Partial<Record<AccountList, true>>>()(() => ({}));

/**
 * Called when the relay connection is lost. Changes can then be missed, so a list counts as up to date only
 * after the service's next answer.
 */
export function markListsOutdated(): void {
  ages.clear();
  followedLists.setState({}, true);
}

/** Once the service has sent the list, a failure or refusal changes nothing: the list on this device stays usable. */
export function noteListAnswer(list: AccountList, answer: Exclude<ListAnswer, 'awaited'>): void {
  if (answer === 'answered') {
    ages.set(list, startStopwatch());
    followedLists.setState({ [list]: true });
  }
  const current = listAnswers.getState()[list];
  if (current !== 'answered' && current !== answer) listAnswers.setState({ [list]: answer });
}

/**
 * The combined answer for a screen that shows several lists. It is "answered" only if the service has
 * answered for all of them.
 */
export function answerOf(
  lists: readonly AccountList[],
  answers: ListAnswers = listAnswers.getState(),
): ListAnswer {
  const wanted = lists.map((list) => answers[list]);
  const missing = (['refused', 'failed', 'awaited'] as const).find((each) => wanted.includes(each));
  return missing ?? 'answered';
}

export const useListAnswer = (...lists: AccountList[]): ListAnswer =>
  useStore(listAnswers, (answers) => answerOf(lists, answers));

/** Called when a person tries again. The lists whose request has failed count as awaited again. */
export function awaitFailedLists(lists: readonly AccountList[]): void {
  const current = listAnswers.getState();
  const failed = lists.filter((list) => current[list] === 'failed');
  if (failed.length === 0) return;
  listAnswers.setState(Object.fromEntries(failed.map((list) => [list, 'awaited'])));
}

/** Stores the answers that the desktop's bridge reports to this window. */
export function setListAnswers(answers: ListAnswers): void {
  if (!deepEqual(answers, listAnswers.getState())) listAnswers.setState(answers);
}

/** Called when the account changes. Nobody has asked for the next account's lists yet. */
export function forgetListAnswers(): void {
  markListsOutdated();
  setListAnswers(allListsAre('awaited'));
}
