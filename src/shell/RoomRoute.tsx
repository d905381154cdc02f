import { useLocalSearchParams } from 'expo-router';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/** A room's public address. If it contains an invitation, the person is asked before joining the room. */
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
