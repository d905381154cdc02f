import { BareScreen } from '@/shell/BareScreen';

export default function RoomWorkspaceRoute() {
  return (
    <BareScreen
      testID="room-screen"
      title="bare_room_title"
      icon="chatbubbles-outline"
      text="bare_room"
      fallback="/(main)/spaces"
    />
  );
}
