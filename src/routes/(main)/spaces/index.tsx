import { SpacesScreen } from '@/rooms/list/SpacesScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function SpacesRoute() {
  return (
    <RootTabFrame tab="rooms">
      <SpacesScreen />
    </RootTabFrame>
  );
}
