import { BareScreen } from '@/shell/BareScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function SpacesRoute() {
  return (
    <RootTabFrame tab="rooms">
      <BareScreen
        testID="rooms-screen"
        title="workspace_spaces"
        icon="chatbubble-ellipses-outline"
        text="bare_rooms"
      />
    </RootTabFrame>
  );
}
