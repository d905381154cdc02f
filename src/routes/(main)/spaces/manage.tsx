import { RoomSettingsScreen } from '@/rooms/settings/RoomSettingsScreen';

export default function RoomManageRoute() {
  return <RoomSettingsScreen page="manage" />;
}
