import { ProjectScreen } from '@/projects/page/ProjectScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function ProjectRoute() {
  const { machineId = '', workDir = '' } = useRouteParams();
  return (
    <RootTabFrame tab="projects">
      <ProjectScreen machineId={String(machineId)} workDir={String(workDir)} />
    </RootTabFrame>
  );
}
