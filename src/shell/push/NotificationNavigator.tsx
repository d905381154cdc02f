import { useNavigationContainerRef } from 'expo-router';
import { useEffect } from 'react';
import { endAll } from '@/model/screen/whenever';
import { surface } from '@/platform/surface';
import {
  endPendingNavigation,
  openNotificationsAfterSignIn,
  usePendingNavigation,
} from '@/shell/push/openNotification';
import { navigationGuard } from '@/ui/frame/navigationGuard';

/** These screens are about to redirect, which would replace a notification's screen. */
const REDIRECTING = ['index', '(auth)', 'spaces/[roomId]'];

/** Shows the screens of an opened notification in the root stack. */
export function NotificationNavigator() {
  const navigation = useNavigationContainerRef();
  const target = usePendingNavigation((pending) => pending.target);
  useEffect(openNotificationsAfterSignIn, []);

  useEffect(() => {
    if (!target) return;
    /** The key of the first screen that the person sees after opening the notification. */
    let seen: string | undefined;
    function update() {
      const pending = usePendingNavigation.getState();
      const rootStack = navigation.isReady() ? navigation.getRootState().routes[0]?.state : null;
      const top = rootStack?.routes[rootStack.index ?? 0];
      if (pending.target !== target || !rootStack?.key || !top) return;
      const { key: inFront, name } = (navigation.getCurrentRoute() ?? {}) as Partial<typeof top>;
      // The desktop's home page redirects to the page that was open last.
      const isDesktopHome = surface === 'desktop' && name === 'index';
      if (REDIRECTING.includes(top.name) || isDesktopHome) return;
      seen ??= inFront;
      // The person has opened another screen meanwhile. It must not be replaced.
      if (inFront !== seen) return endPendingNavigation();
      if (!pending.state) return;
      endPendingNavigation();
      const frame = {
        ...pending.state.routes[0],
        // With its old key, the signed-in frame stays mounted and keeps its connection.
        key: rootStack.routes.find(({ name }) => name === '(main)')?.key,
        // Without this, the router would add the parameters of the last opened link, and open its screen again.
        params: { screen: undefined },
      };
      const action = {
        type: 'RESET',
        target: rootStack.key,
        payload: { ...pending.state, routes: [frame] },
      };
      navigationGuard.request(() => navigation.dispatch(action));
    }
    update();
    return endAll(navigation.addListener('state', update), usePendingNavigation.subscribe(update));
  }, [navigation, target]);

  return null;
}
