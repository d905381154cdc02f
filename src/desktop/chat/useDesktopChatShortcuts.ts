import { useMemo } from 'react';
import type { Chat } from '@/chat/chat';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { i18n } from '@/i18n/setup';
import { APP_SHORTCUTS } from '@/model/screen/keyboardShortcut';
import { refreshSession } from '@/sync/account/refreshSession';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import type { ToastType } from '@/ui/status/Toast';
import { useModelState } from '@/ui/useModel';
import { createSessionRefresh, REFRESH_OUTCOMES } from './refresh/sessionRefresh';

/** The keyboard shortcuts of the visible chat. */
export function useDesktopChatShortcuts(
  chat: Chat,
  copyCurrentMessage: () => void,
  showToast: (message: string, type: ToastType) => void,
): void {
  const isPresented = useModelState(chat.history, (history) => history.isPresented);
  const refresh = useMemo(
    () =>
      createSessionRefresh(chat.session, {
        refreshSession,
        reconcile: desktopAccountActions.reconcile,
        showOutcome: (outcome) => showToast(i18n.t(outcome), REFRESH_OUTCOMES[outcome]),
      }),
    [chat, showToast],
  );
  useKeyboardShortcut(APP_SHORTCUTS.refresh, isPresented, refresh);
  useKeyboardShortcut(APP_SHORTCUTS.copy, isPresented, copyCurrentMessage);
}
