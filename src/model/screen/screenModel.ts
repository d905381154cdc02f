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
 * Returns the part of a model's store that the rest of the app gets. It can only be read: the state changes
 * through the model's actions.
 */
export const readable = <State>({ getState, subscribe }: StoreApi<State>) => ({
  getState,
  subscribe,
});
