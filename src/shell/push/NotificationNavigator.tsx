import { useNavigationContainerRef } from 'expo-router';
import { useEffect } from 'react';
import { usePendingNavigation } from '@/shell/push/openNotification';
import { navigationGuard } from '@/ui/frame/navigationGuard';

/** Shows the screens of an opened notification in the root stack. */
export function NotificationNavigator() {
  const navigation = useNavigationContainerRef();
  const pending = usePendingNavigation(({ state }) => state);

  useEffect(() => {
    if (!pending) return;
    function showWhenReady() {
      const rootStack = navigation.isReady() ? navigation.getRootState().routes[0]?.state : null;
      const top = rootStack?.routes[rootStack.index ?? 0];
      // Waits while one of these two screens is open. They are about to redirect, which would replace the
      // notification's screen.
      if (!rootStack?.key || !top || top.name === 'index' || top.name === '(auth)') return;
      const { state } = usePendingNavigation.getState();
      if (!state) return;
      usePendingNavigation.setState({ state: null });
      // With its old key, the signed-in frame stays mounted and keeps its connection.
      const key = rootStack.routes.find(({ name }) => name === '(main)')?.key;
      const action = {
        type: 'RESET',
        target: rootStack.key,
        payload: { ...state, routes: [{ ...state.routes[0], key }] },
      };
      navigationGuard.request(() => navigation.dispatch(action));
    }
    showWhenReady();
    return navigation.addListener('state', showWhenReady);
  }, [navigation, pending]);

  return null;
}
