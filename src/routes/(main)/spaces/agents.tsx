import { RedirectToRoomPage } from '@/rooms/settings/RedirectToRoomPage';

export default function RoomAgentsRoute() {
  return <RedirectToRoomPage page="overview" />;
}
