import { useFocusEffect } from 'expo-router';
import { accountPagePorts } from '@/rooms/settings/accountPagePorts';
import { useModel } from '@/ui/useModel';
import { createBrowserAuthorizations } from './browserAuthorizations';
import { createBrowserSessions } from './browserSessions';

/** How many browsers are signed in to a room, and the model of their sheet. */
export function useRoomBrowserAccess(roomId: string) {
  const [count, authorizations] = useModel(
    () => createBrowserAuthorizations(roomId, accountPagePorts()),
    [roomId],
    { select: (held) => held.length },
  );
  useFocusEffect(authorizations.focus);
  const [, sessions] = useModel(
    () => createBrowserSessions(roomId, authorizations, accountPagePorts()),
    [roomId, authorizations],
    { select: () => null },
  );
  return { count, sessions };
}
