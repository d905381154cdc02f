import { useRoute } from 'expo-router';
import { ProjectScreen } from '@/projects/page/ProjectScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function ProjectRoute() {
  // As they were given: `useLocalSearchParams` would decode a folder named "a%20b" once more.
  const { machineId = '', workDir = '' }: Record<string, unknown> = { ...useRoute().params };
  return (
    <RootTabFrame tab="projects">
      <ProjectScreen machineId={String(machineId)} workDir={String(workDir)} />
    </RootTabFrame>
  );
}
