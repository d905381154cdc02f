import { useFocusEffect, useLocalSearchParams, useRouter } from 'expo-router';

/** A room's public address. With an invitation it asks before it enters. */
export function RoomRoute() {
  const router = useRouter();
  const { roomId, invite, agentSessionId, scopedAgentSessionId } = useLocalSearchParams();
  const href = invite
    ? { pathname: '/(main)/room-join', params: { roomId, invite } }
    : {
        pathname: '/(main)/room-workspace',
        params: { roomId, agentSessionId, scopedAgentSessionId },
      };
  // A redirect would lay a second main frame, with all its sheets, over one that is open.
  useFocusEffect(() => router.dismissTo(href));
  return null;
}
