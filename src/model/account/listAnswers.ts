import { createStore } from 'zustand/vanilla';

/** The lists that the service keeps of an account. */
export type AccountList = 'machines' | 'projects' | 'sessions' | 'rooms' | 'agents';

/**
 * What the service has said of a list since the person signed in. Until it has answered once, an
 * empty list on this device means that nothing is known, and not that there is nothing. After a
 * failure nobody knows either, but somebody may ask again.
 */
export type ListAnswer = 'awaited' | 'failed' | 'answered';

const AWAITED: Record<AccountList, ListAnswer> = {
  machines: 'awaited',
  projects: 'awaited',
  sessions: 'awaited',
  rooms: 'awaited',
  agents: 'awaited',
};

export const listAnswers = createStore<Record<AccountList, ListAnswer>>()(() => AWAITED);

/** A list that has been told once goes on being known, whatever fails later. */
export function noteListAnswer(list: AccountList, answer: 'failed' | 'answered'): void {
  const held = listAnswers.getState()[list];
  if (held !== 'answered' && held !== answer) listAnswers.setState({ [list]: answer });
}

/** For whoever signs in next. */
export const forgetListAnswers = (): void => listAnswers.setState(AWAITED);
