import { BareScreen } from '@/shell/BareScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function ProjectRoute() {
  return (
    <RootTabFrame tab="projects">
      <BareScreen
        testID="project-screen"
        title="bare_project_title"
        icon="folder-open-outline"
        text="bare_project"
        fallback="/(main)"
      />
    </RootTabFrame>
  );
}
