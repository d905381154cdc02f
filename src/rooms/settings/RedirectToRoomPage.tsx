import { Redirect, useLocalSearchParams } from 'expo-router';
import { type RoomPage, roomPageHref } from './roomPages';

/** Redirects an address whose content is now on another page of the same room. */
export function RedirectToRoomPage({ page }: { page: RoomPage }) {
  const { roomId = '' } = useLocalSearchParams<{ roomId?: string }>();
  return <Redirect href={roomPageHref(page, roomId)} />;
}
