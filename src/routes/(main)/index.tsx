import { BareScreen } from '@/shell/BareScreen';

export default function HomeRoute() {
  return (
    <BareScreen
      testID="projects-screen"
      tab="projects"
      title="workspace_agents"
      icon="folder-outline"
      text="bare_projects"
    />
  );
}
