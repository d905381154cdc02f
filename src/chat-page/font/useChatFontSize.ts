import { useEffect, useSyncExternalStore } from 'react';
import { chatTypography, desktopChatTypography } from '@/chat-page/font/chatFont';
import {
  createChatFontPreference,
  DESKTOP_CHAT_FONT_SIZE_KEY,
} from '@/chat-page/font/chatFontPreference';
import { keyValue } from '@/platform/keyValue';
import { surface } from '@/platform/surface';

const phonePreference = createChatFontPreference(keyValue);
const desktopPreference = createChatFontPreference(keyValue, DESKTOP_CHAT_FONT_SIZE_KEY);

/** The text size chosen for conversations. Phone and desktop each keep a choice of their own. */
export function useChatFontSize({ desktopDensity = false } = {}) {
  const desktop = surface === 'desktop' || desktopDensity;
  const preference = desktop ? desktopPreference : phonePreference;
  const { size, saveFailed } = useSyncExternalStore(preference.subscribe, preference.getSnapshot);
  useEffect(() => void preference.load(), [preference]);

  const typography = (desktop ? desktopChatTypography : chatTypography)[size];
  return { size, saveFailed, desktop, typography, setSize: preference.setSize };
}
