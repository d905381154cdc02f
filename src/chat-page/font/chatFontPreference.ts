import { type ChatFontSize, normalizeChatFontSize } from '@/chat-page/font/chatFont';
import type { KeyValueStore } from '@/platform/keyValue/types';
import { createPreference } from '@/storage/documents/preference';

export const CHAT_FONT_SIZE_KEY = 'vantorel:chat-font-size';
export const DESKTOP_CHAT_FONT_SIZE_KEY = 'vantorel:desktop-chat-font-size';

export function createChatFontPreference(
  store: Pick<KeyValueStore, 'getItem' | 'setItem'>,
  key = CHAT_FONT_SIZE_KEY,
) {
  const preference = createPreference(key, normalizeChatFontSize, store);
  const takeSnapshot = () => {
    const { value, saveFailed } = preference.getState();
    return { size: value, saveFailed };
  };
  let snapshot = takeSnapshot();
  preference.subscribe(() => {
    snapshot = takeSnapshot();
  });
  let loading: Promise<unknown> | undefined;

  return {
    /** Returns the same object until the preference changes, as React requires. */
    getSnapshot: () => snapshot,
    subscribe: preference.subscribe,
    /** Only the first call reads the store. */
    load: () => (loading ??= preference.load()),
    setSize: (size: ChatFontSize) => preference.choose(normalizeChatFontSize(size)),
  };
}
