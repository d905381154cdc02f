import { DesktopRoomWorkspaceScreen } from '@/desktop/rooms/workspace/DesktopRoomWorkspaceScreen';
import { text } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function DesktopRoomWorkspaceRoute() {
  const params = useRouteParams();
  return (
    <DesktopRoomWorkspaceScreen
      key={text(params.roomId)}
      roomId={text(params.roomId) ?? ''}
      initialAgentSessionId={text(params.agentSessionId)}
      scopedAgentSessionId={text(params.scopedAgentSessionId)}
      scopedAgentIdentityId={text(params.scopedAgentIdentityId)}
    />
  );
}
