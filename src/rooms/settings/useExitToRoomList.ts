import { useNavigation } from 'expo-router';
import { useCallback } from 'react';

const ROOM_LIST = 'spaces/index';

/** Closes a room's screens and shows the list of rooms, unless the person is already elsewhere. */
export function useExitToRoomList(): () => void {
  const navigation = useNavigation();
  return useCallback(() => {
    if (!navigation.isFocused()) return;
    const open = navigation.getState()?.routes ?? [];
    const routes = [
      // If the first tab is open beneath the other screens, it stays.
      ...open.slice(0, 1).filter(({ name }) => name === 'index'),
      open.find(({ name }) => name === ROOM_LIST) ?? { name: ROOM_LIST },
    ];
    navigation.dispatch({ type: 'RESET', payload: { index: routes.length - 1, routes } });
  }, [navigation]);
}
