import { useLocalSearchParams } from 'expo-router';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/**
 * The screen at a room's public address. It only redirects. If the address contains an invitation, the
 * person is asked before joining the room.
 */
export function RoomRoute() {
  const { roomId, invite, agentSessionId, scopedAgentSessionId } = useLocalSearchParams();
  const href = invite
    ? { pathname: '/(main)/room-join', params: { roomId, invite } }
    : {
        pathname: '/(main)/room-workspace',
        params: { roomId, agentSessionId, scopedAgentSessionId },
      };
  return <RedirectToMain href={href} />;
}
