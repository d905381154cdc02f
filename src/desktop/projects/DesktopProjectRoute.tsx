import { desktopLaunchContext } from '@/desktop/projects/launch/desktopLaunchContext';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { ProjectScreen } from '@/projects/page/ProjectScreen';

export function DesktopProjectRoute() {
  const openLaunch = useSheetsStore((state) => state.openProjectLaunch);
  return <ProjectScreen onNewChat={(project) => openLaunch(desktopLaunchContext(project))} />;
}
