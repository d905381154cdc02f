import { BareScreen } from '@/shell/BareScreen';

export default function AgentsRoute() {
  return (
    <BareScreen
      testID="agents-screen"
      tab="agents"
      title="agents_title"
      icon="cube-outline"
      text="bare_agents"
    />
  );
}
