import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { deepEqual } from '@/model/value/deepEqual';

/** The lists that the service keeps of an account. */
export type AccountList = 'machines' | 'projects' | 'sessions' | 'rooms' | 'agents';

/**
 * What the service has said of a list since the person signed in. Until it has answered once, an
 * empty list on this device means that nothing is known, and not that there is nothing. After a
 * failure nobody knows either, but somebody may ask again.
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

/** Longer than it takes until the next look at a list. */
const LATELY_MS = 60_000;
const toldAt = new Map<AccountList, number>();

/** False too for an app that has slept: what it holds may be old. */
export const wasToldLately = (list: AccountList): boolean =>
  Date.now() - (toldAt.get(list) ?? 0) < LATELY_MS;

/** Without the relay nobody tells of changes: every list may be old until it is told again. */
export const doubtLists = (): void => toldAt.clear();

/** A list that has been told once goes on being known, whatever fails later. */
export function noteListAnswer(list: AccountList, answer: 'failed' | 'answered'): void {
  if (answer === 'answered') toldAt.set(list, Date.now());
  const held = listAnswers.getState()[list];
  if (held !== 'answered' && held !== answer) listAnswers.setState({ [list]: answer });
}

/**
 * What may be said where something is made of several lists and none of them holds anything: that
 * there is nothing is true only once all of them are known.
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

/** A person has asked again for those of these lists that failed, and waits. */
export function awaitFailedLists(lists: readonly AccountList[]): void {
  const held = listAnswers.getState();
  const failed = lists.filter((list) => held[list] === 'failed');
  if (failed.length === 0) return;
  listAnswers.setState(Object.fromEntries(failed.map((list) => [list, 'awaited'])));
}

/** Whoever keeps the account for this window knows them. */
export function takeListAnswers(answers: ListAnswers): void {
  if (!deepEqual(answers, listAnswers.getState())) listAnswers.setState(answers);
}

/** For whoever signs in next. */
export function forgetListAnswers(): void {
  doubtLists();
  takeListAnswers(allListsAre('awaited'));
}
