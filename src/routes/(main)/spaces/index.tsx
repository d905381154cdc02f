import { BareScreen } from '@/shell/BareScreen';

export default function SpacesRoute() {
  return (
    <BareScreen
      testID="rooms-screen"
      tab="rooms"
      title="workspace_spaces"
      icon="chatbubble-ellipses-outline"
      text="bare_rooms"
    />
  );
}
