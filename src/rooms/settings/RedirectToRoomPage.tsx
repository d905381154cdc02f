import { Redirect, useLocalSearchParams } from 'expo-router';

/** For an address whose content has moved to another page of the same room. */
export function RedirectToRoomPage({ page }: { page: 'details' | 'invite' }) {
  const { roomId = '' } = useLocalSearchParams<{ roomId?: string }>();
  return <Redirect href={{ pathname: `/(main)/spaces/${page}`, params: { roomId } }} />;
}
