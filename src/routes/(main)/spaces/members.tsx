import { RoomSettingsScreen } from '@/rooms/settings/RoomSettingsScreen';

export default function RoomMembersRoute() {
  return <RoomSettingsScreen page="members" />;
}
