import { isSteppingByKey, startSteppingByKey } from '@/desktop/window/navigation/steppingByKey';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { isConversationPath } from '@/desktop/window/place/recoveryHref';
import type { Session } from '@/model/session/session';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { elementWithTestId } from '@/ui/desktop/focusTestId';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import { shouldEnableProjectSessionShortcuts, stepToSession } from './projects/projectNavigation';

const isInSidebar = (): boolean =>
  !!elementWithTestId('desktop-workspace-sidebar')?.contains(document.activeElement);

/**
 * J, K and the arrow keys open the next or previous session of a project. In an open conversation,
 * these keys write text and scroll instead, unless the person opened the conversation with a key or
 * the focus is in the sidebar.
 */
export function useSessionShortcuts(pathname: string, sessions: readonly Session[]): void {
  const router = useDesktopNavigationRouter();
  const isEnabled = shouldEnableProjectSessionShortcuts(pathname, sessions);
  const isMeant = () => !isConversationPath(pathname) || isSteppingByKey() || isInSidebar();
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
