import { AgentsScreen } from '@/agents/list/AgentsScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function AgentsRoute() {
  return (
    <RootTabFrame tab="agents">
      <AgentsScreen />
    </RootTabFrame>
  );
}
