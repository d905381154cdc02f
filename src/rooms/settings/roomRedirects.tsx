import { Redirect, useLocalSearchParams } from 'expo-router';
import { type RoomPage, roomPageHref } from './roomPages';

/** For an address that has no page of its own. Opens the page of the same room that has the content. */
function RedirectToRoomPage({ page }: { page: RoomPage }) {
  const { roomId = '' } = useLocalSearchParams<{ roomId?: string }>();
  return <Redirect href={roomPageHref(page, roomId)} />;
}

export const RoomAgentsRoute = () => <RedirectToRoomPage page="overview" />;
export const RoomBrowserSessionsRoute = () => <RedirectToRoomPage page="overview" />;
export const RoomOpenOnComputerRoute = () => <RedirectToRoomPage page="invite" />;
