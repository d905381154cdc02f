import { noteWalkByKey } from '@/desktop/window/navigation/keyWalk';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import type { Session } from '@/model/session/session';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import { shouldEnableProjectSessionShortcuts, stepToSession } from './projects/projectNavigation';

const plain = (key: string) => ({ key, ignoreWidgets: true });

/** J and K, and the arrows, go from one project session to the next. */
export function useSessionShortcuts(pathname: string, sessions: readonly Session[]): void {
  const router = useDesktopNavigationRouter();
  const isEnabled = shouldEnableProjectSessionShortcuts(pathname, sessions);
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
