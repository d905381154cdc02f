import { useNavigation } from 'expo-router';
import { usePreventRemove } from 'expo-router/react-navigation';
import { useCallback, useRef } from 'react';
import { confirmDiscard } from '@/ui/status/confirmDiscard';

/**
 * Asks before a screen with unsaved changes is left, whichever way: by its header, a gesture, the
 * phone's own Back or a link. What leaves through the returned function is not asked.
 */
export function useUnsavedGuard(isChanged: boolean): (leave: () => void) => void {
  const navigation = useNavigation();
  const isLeaving = useRef(false);
  const isAsking = useRef(false);
  usePreventRemove(isChanged, async ({ data }) => {
    if (isAsking.current) return;
    isAsking.current = true;
    const mayLeave = isLeaving.current || (await confirmDiscard());
    isAsking.current = false;
    if (mayLeave) navigation.dispatch(data.action);
  });
  return useCallback((leave) => {
    isLeaving.current = true;
    leave();
  }, []);
}
