import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import { keyValue } from '@/platform/keyValue';
import type { KeyValueStore } from '@/platform/keyValue/types';

interface PreferenceState<Value> {
  value: Value;
  /** Whether the last choice could not be stored. It then lasts only until the app is closed. */
  saveFailed: boolean;
}

/** Something that the person chooses for this device, such as the theme. */
export interface Preference<Value> {
  getState: () => PreferenceState<Value>;
  subscribe: (listener: () => void) => () => void;
  /**
   * Reads the stored value, unless the person has chosen a value since the app started. Returns the value in
   * effect. Never fails: if the store can't be read, the value stays as it is.
   */
  load: () => Promise<Value>;
  /** Takes effect at once and is stored afterwards. Never fails: see `saveFailed`. */
  choose: (value: Value) => Promise<void>;
}

/**
 * A new preference is one line:
 *
 *     export const showsTimes = createPreference('vantorel:times', (stored) => stored !== 'false');
 *
 * Call `load` before the preference is shown. Components follow the preference with `useModelState`.
 */
export function createPreference<Value extends string | boolean>(
  key: string,
  /** Turns the stored text into a value. The text is null if nothing was stored yet. */
  read: (stored: string | null) => Value,
  store: Pick<KeyValueStore, 'getItem' | 'setItem'> = keyValue,
): Preference<Value> {
  const changed = createEventBus<void>(key);
  const writes = keyedQueue();
  let state: PreferenceState<Value> = { value: read(null), saveFailed: false };
  let choices = 0;

  function publish(value: Value, saveFailed = false) {
    state = { value, saveFailed };
    changed.publish();
  }

  return {
    getState: () => state,
    subscribe: changed.subscribe,
    async load() {
      if (choices > 0) return state.value;
      try {
        const stored = await store.getItem(key);
        if (choices === 0) publish(read(stored));
      } catch {
        // The value in effect stays.
      }
      return state.value;
    },
    async choose(value) {
      const choice = ++choices;
      publish(value);
      try {
        await writes.run(key, () => store.setItem(key, String(value)));
      } catch {
        if (choice === choices) publish(value, true);
      }
    },
  };
}
