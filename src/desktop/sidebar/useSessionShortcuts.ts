import { useEffect, useRef } from 'react';
import { conversationUse } from '@/chat/composer/field/pageConversations';
import { isSteppingByKey, startSteppingByKey } from '@/desktop/window/navigation/steppingByKey';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { agentIdOfPath, isConversationPath } from '@/desktop/window/place/recoveryHref';
import type { Session } from '@/model/session/session';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { elementWithTestId } from '@/ui/desktop/focusTestId';
import { isUsingKeyboard } from '@/ui/input/keyboard';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import { shouldEnableProjectSessionShortcuts, stepToSession } from './projects/projectNavigation';

/** Returns a function that tells whether the person has moved the focus into the sidebar with a key. */
function useIsInSidebarByKey(): () => boolean {
  const cameByKey = useRef(false);
  useEffect(() => {
    const note = () => {
      cameByKey.current = isUsingKeyboard();
    };
    document.addEventListener('focusin', note);
    return () => document.removeEventListener('focusin', note);
  }, []);
  const sidebar = () => elementWithTestId('desktop-workspace-sidebar');
  return () => cameByKey.current && !!sidebar()?.contains(document.activeElement);
}

/**
 * J, K and the arrow keys open the next or previous session of a project. While the page shows or loads a
 * conversation, these keys write text and scroll instead, unless the person opened the conversation with one
 * of them, or moved the focus into the sidebar with a key.
 */
export function useSessionShortcuts(pathname: string, sessions: readonly Session[]): void {
  const router = useDesktopNavigationRouter();
  const isEnabled = shouldEnableProjectSessionShortcuts(pathname, sessions);
  const isInSidebarByKey = useIsInSidebarByKey();
  // An agent's page shows a room too. If the agent is in none, words that a person types after a press on the agent's row
  // must not open a session either: the rest of them would be written there.
  const hasConversation = () =>
    isConversationPath(pathname) ||
    conversationUse.isRowClicked() ||
    agentIdOfPath(pathname) !== null;
  const isMeant = () => !hasConversation() || isSteppingByKey() || isInSidebarByKey();
  const plain = (key: string) => ({ key, ignoreWidgets: true, isMeant });
  const step = (by: 1 | -1) => () => {
    const next = stepToSession(sessions, pathname, by);
    if (!next) return;
    startSteppingByKey();
    router.navigate(sessionHref(next.id));
  };
  useKeyboardShortcut(plain('j'), isEnabled, step(1));
  useKeyboardShortcut(plain('arrowdown'), isEnabled, step(1));
  useKeyboardShortcut(plain('k'), isEnabled, step(-1));
  useKeyboardShortcut(plain('arrowup'), isEnabled, step(-1));
}
