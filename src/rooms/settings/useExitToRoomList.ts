import { useNavigation } from 'expo-router';
import { useCallback } from 'react';

const ROOM_LIST = 'spaces/index';

/**
 * Leaves a room for the list of rooms, and leaves none of its screens for the back button to find.
 * It does nothing for a person who has gone elsewhere meanwhile.
 */
export function useExitToRoomList(): () => void {
  const navigation = useNavigation();
  return useCallback(() => {
    if (!navigation.isFocused()) return;
    const held = navigation.getState()?.routes ?? [];
    const routes = [
      // The first tab lies beneath the others.
      ...held.slice(0, 1).filter(({ name }) => name === 'index'),
      held.find(({ name }) => name === ROOM_LIST) ?? { name: ROOM_LIST },
    ];
    navigation.dispatch({ type: 'RESET', payload: { index: routes.length - 1, routes } });
  }, [navigation]);
}
