import { RoomSettingsScreen } from '@/rooms/settings/RoomSettingsScreen';

export default function RoomDetailsRoute() {
  return <RoomSettingsScreen page="overview" />;
}
