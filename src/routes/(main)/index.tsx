import { HomeScreen } from '@/projects/list/HomeScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function HomeRoute() {
  return (
    <RootTabFrame tab="projects">
      <HomeScreen />
    </RootTabFrame>
  );
}
