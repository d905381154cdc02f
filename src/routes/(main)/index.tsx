import { BareScreen } from '@/shell/BareScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function HomeRoute() {
  return (
    <RootTabFrame tab="projects">
      <BareScreen
        testID="projects-screen"
        title="workspace_agents"
        icon="folder-outline"
        text="bare_projects"
      />
    </RootTabFrame>
  );
}
