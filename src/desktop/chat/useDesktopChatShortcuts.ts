import { useMemo } from 'react';
import type { Chat } from '@/chat/chat';
import { CHAT_SHORTCUTS, type ChatShortcut } from '@/chat-page/channel';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { i18n } from '@/i18n/setup';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import type { ToastType } from '@/ui/status/Toast';
import { useModelState } from '@/ui/useModel';
import { createSessionRefresh, REFRESH_OUTCOMES } from './refresh/sessionRefresh';

/**
 * The commands of the chat that is in front. The result runs one by its name, for the conversation,
 * which gets its own key presses.
 */
export function useDesktopChatShortcuts(
  chat: Chat,
  copyCurrentMessage: () => void,
  showToast: (message: string, type: ToastType) => void,
): (shortcut: ChatShortcut) => void {
  const isPresented = useModelState(chat.history, (history) => history.isPresented);
  const refresh = useMemo(
    () =>
      createSessionRefresh(chat.session, {
        runtime: accountRuntime,
        reconcile: desktopAccountActions.reconcile,
        tell: (outcome) => showToast(i18n.t(outcome), REFRESH_OUTCOMES[outcome]),
      }),
    [chat, showToast],
  );
  const commands = { refresh, copy: copyCurrentMessage };
  useKeyboardShortcut(CHAT_SHORTCUTS.refresh, isPresented, commands.refresh);
  useKeyboardShortcut(CHAT_SHORTCUTS.copy, isPresented, commands.copy);
  return (shortcut) => void commands[shortcut]?.();
}
