import { RedirectToRoomPage } from '@/rooms/settings/RedirectToRoomPage';

export default function RoomOpenOnComputerRoute() {
  return <RedirectToRoomPage page="invite" />;
}
