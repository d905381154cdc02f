/*
 * Passes the route's `machineId` and `workDir` to the project screen as strings, empty if absent.
 */
import { ProjectScreen } from '@/projects/page/ProjectScreen';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function ProjectRoute() {
  const { machineId = '', workDir = '' } = useRouteParams();
  return <ProjectScreen machineId={String(machineId)} workDir={String(workDir)} />;
}
