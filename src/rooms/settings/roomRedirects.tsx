import { Redirect, useLocalSearchParams } from 'expo-router';
import { type RoomPage, roomPageHref } from './roomPages';

/** Redirects an address whose content is now on another page of the same room. */
function RedirectToRoomPage({ page }: { page: RoomPage }) {
  const { roomId = '' } = useLocalSearchParams<{ roomId?: string }>();
  return <Redirect href={roomPageHref(page, roomId)} />;
}

export const RoomAgentsRoute = () => <RedirectToRoomPage page="overview" />;
export const RoomBrowserSessionsRoute = () => <RedirectToRoomPage page="overview" />;
export const RoomOpenOnComputerRoute = () => <RedirectToRoomPage page="invite" />;
