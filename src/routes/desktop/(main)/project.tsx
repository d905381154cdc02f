import { desktopLaunchContext } from '@/desktop/projects/launch/desktopLaunchContext';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { ProjectScreen } from '@/projects/page/ProjectScreen';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function DesktopProjectRoute() {
  const { machineId = '', workDir = '' } = useRouteParams();
  const openLaunch = useSheetsStore((state) => state.openProjectLaunch);
  return (
    <ProjectScreen
      machineId={String(machineId)}
      workDir={String(workDir)}
      onNewChat={(project) => openLaunch(desktopLaunchContext(project))}
    />
  );
}
