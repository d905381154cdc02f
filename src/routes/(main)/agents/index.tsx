import { BareScreen } from '@/shell/BareScreen';
import { RootTabFrame } from '@/shell/tabs/RootTabFrame';

export default function AgentsRoute() {
  return (
    <RootTabFrame tab="agents">
      <BareScreen
        testID="agents-screen"
        title="agents_title"
        icon="cube-outline"
        text="bare_agents"
      />
    </RootTabFrame>
  );
}
