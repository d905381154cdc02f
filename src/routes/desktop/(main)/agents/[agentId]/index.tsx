import { DesktopAgentDetailPage } from '@/desktop/agents/detail/DesktopAgentDetailPage';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function DesktopAgentDetailRoute() {
  const { agentId, contextRoomId } = useRouteParams();
  return (
    <DesktopAgentDetailPage
      agentId={textOrEmpty(agentId)}
      contextRoomId={textOrEmpty(contextRoomId)}
    />
  );
}
