import { type ChatFontSize, normalizeChatFontSize } from '@/chat-page/font/chatFont';
import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import type { KeyValueStore } from '@/platform/keyValue/types';

export const CHAT_FONT_SIZE_KEY = 'vantorel:chat-font-size';
export const DESKTOP_CHAT_FONT_SIZE_KEY = 'vantorel:desktop-chat-font-size';

interface ChatFontSnapshot {
  size: ChatFontSize;
  /** The last change could not be stored; it holds until the app ends. */
  saveFailed: boolean;
}

export interface ChatFontPreference {
  getSnapshot: () => ChatFontSnapshot;
  subscribe: (listener: () => void) => () => void;
  /** Reads the stored size, once. A choice made in the meantime wins over it. */
  load: () => Promise<void>;
  /** Shows the size at once and stores it. Never fails: see `saveFailed`. */
  setSize: (size: ChatFontSize) => Promise<void>;
}

export function createChatFontPreference(
  store: Pick<KeyValueStore, 'getItem' | 'setItem'>,
  key = CHAT_FONT_SIZE_KEY,
): ChatFontPreference {
  const changed = createEventBus<void>('chat font size');
  const writes = keyedQueue();
  let snapshot: ChatFontSnapshot = { size: 'medium', saveFailed: false };
  let choices = 0;
  let loading: Promise<void> | undefined;

  function publish(size: ChatFontSize, saveFailed = false) {
    snapshot = { size, saveFailed };
    changed.publish();
  }

  return {
    getSnapshot: () => snapshot,
    subscribe: changed.subscribe,
    load() {
      loading ??= store.getItem(key).then(
        (stored) => {
          if (choices === 0) publish(normalizeChatFontSize(stored));
        },
        () => {},
      );
      return loading;
    },
    async setSize(value) {
      const size = normalizeChatFontSize(value);
      const choice = ++choices;
      publish(size);
      try {
        await writes.run(key, () => store.setItem(key, size));
      } catch {
        if (choice === choices) publish(size, true);
      }
    },
  };
}
