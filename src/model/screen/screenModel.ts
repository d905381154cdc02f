import type { StoreApi } from 'zustand/vanilla';

/**
 * The logic behind a screen, without the screen. Making one does nothing yet: requests, timers and
 * listeners begin in `start` and end in `stop`, and a stopped model may be started again.
 */
export interface ScreenModel<State> {
  getState(): State;
  subscribe(listener: () => void): () => void;
  start?(): unknown;
  stop?(): void;
}

/**
 * The part of its store that a model gives away: anybody can read the state, only the model's actions
 * write it.
 */
export const readable = <State>({ getState, subscribe }: StoreApi<State>) => ({
  getState,
  subscribe,
});
