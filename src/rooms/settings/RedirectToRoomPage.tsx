import { Redirect, useLocalSearchParams } from 'expo-router';
import { type RoomPage, roomPageHref } from './roomPages';

/** For an address whose content has moved to another page of the same room. */
export function RedirectToRoomPage({ page }: { page: RoomPage }) {
  const { roomId = '' } = useLocalSearchParams<{ roomId?: string }>();
  return <Redirect href={roomPageHref(page, roomId)} />;
}
