import { isWalkingByKey, noteWalkByKey } from '@/desktop/window/navigation/keyWalk';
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
 * J, K and the arrow keys go from one project session to the next. In an open conversation these
 * keys type and scroll, unless the person came there with them or has the focus in the sidebar.
 */
export function useSessionShortcuts(pathname: string, sessions: readonly Session[]): void {
  const router = useDesktopNavigationRouter();
  const isEnabled = shouldEnableProjectSessionShortcuts(pathname, sessions);
  const isMeant = () => !isConversationPath(pathname) || isWalkingByKey() || isInSidebar();
  const plain = (key: string) => ({ key, ignoreWidgets: true, isMeant });
  const step = (by: 1 | -1) => () => {
    const next = stepToSession(sessions, pathname, by);
    if (!next) return;
    noteWalkByKey();
    router.navigate(sessionHref(next.id));
  };
  useKeyboardShortcut(plain('j'), isEnabled, step(1));
  useKeyboardShortcut(plain('arrowdown'), isEnabled, step(1));
  useKeyboardShortcut(plain('k'), isEnabled, step(-1));
  useKeyboardShortcut(plain('arrowup'), isEnabled, step(-1));
}
