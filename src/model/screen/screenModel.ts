import type { StoreApi } from 'zustand/vanilla';

/**
 * The logic of a screen, without its components. Creating a model has no effects: requests, timers and
 * listeners begin in `start` and end in `stop`. A stopped model can be started again.
 */
export interface ScreenModel<State> {
  getState(): State;
  subscribe(listener: () => void): () => void;
  start?(): unknown;
  stop?(): void;
}

/**
 * The part of a model's store that others may use. They can read the state, but only the model's actions
 * change it.
 */
export const readable = <State>({ getState, subscribe }: StoreApi<State>) => ({
  getState,
  subscribe,
});
