import { RoomSettingsScreen } from '@/rooms/settings/RoomSettingsScreen';

export default function RoomInviteRoute() {
  return <RoomSettingsScreen page="invite" />;
}
