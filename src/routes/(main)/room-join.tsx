import { BareScreen } from '@/shell/BareScreen';

export default function RoomJoinRoute() {
  return (
    <BareScreen
      testID="room-join-screen"
      title="room_invite_title"
      icon="people-outline"
      text="bare_room_join"
      fallback="/(main)/spaces"
    />
  );
}
