import { useNavigation } from 'expo-router';
import { usePreventRemove } from 'expo-router/react-navigation';
import { useCallback, useEffect, useRef } from 'react';
import { confirmDiscard } from '@/ui/status/confirmDiscard';
import { navigationGuard } from './navigationGuard';

type Navigation = () => void;

/**
 * Asks for confirmation before a screen with unsaved changes closes: by its header, a gesture, the phone's
 * back button, a link or a notification. The returned function runs a navigation without asking, for
 * example after the changes were saved.
 */
export function useDiscardQuestion(isChanged: boolean): (go: Navigation) => void {
  const navigation = useNavigation();
  const isLeaving = useRef(false);
  const isAsking = useRef(false);

  const leave = useCallback((go: Navigation) => {
    isLeaving.current = true;
    go();
  }, []);
  const ask = useCallback(
    async (go: Navigation) => {
      if (isLeaving.current) return go();
      if (isAsking.current) return;
      isAsking.current = true;
      const isConfirmed = await confirmDiscard();
      isAsking.current = false;
      if (isConfirmed) leave(go);
    },
    [leave],
  );
  usePreventRemove(isChanged, ({ data }) => void ask(() => navigation.dispatch(data.action)));
  useEffect(() => (isChanged ? navigationGuard.register(ask) : undefined), [isChanged, ask]);
  return leave;
}
