import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { DesktopAgentDetailPage } from './DesktopAgentDetailPage';

export function DesktopAgentDetailRoute() {
  const { agentId, contextRoomId } = useRouteParams();
  return (
    <DesktopAgentDetailPage
      agentId={textOrEmpty(agentId)}
      contextRoomId={textOrEmpty(contextRoomId)}
    />
  );
}
