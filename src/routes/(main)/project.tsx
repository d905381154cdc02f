import { BareScreen } from '@/shell/BareScreen';

export default function ProjectRoute() {
  return (
    <BareScreen
      testID="project-screen"
      tab="projects"
      title="bare_project_title"
      icon="folder-open-outline"
      text="bare_project"
      fallback="/(main)"
    />
  );
}
