import { RedirectToRoomPage } from '@/rooms/settings/RedirectToRoomPage';

export default function RoomBrowserSessionsRoute() {
  return <RedirectToRoomPage page="overview" />;
}
