import { text } from '@/model/read/fields';
import { RoomWorkspaceScreen } from '@/rooms/workspace/RoomWorkspaceScreen';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function NativeRoomWorkspaceRoute() {
  const params = useRouteParams();
  return (
    <RoomWorkspaceScreen
      roomId={text(params.roomId) ?? ''}
      initialAgentSessionId={text(params.agentSessionId)}
      scopedAgentSessionId={text(params.scopedAgentSessionId)}
      scopedAgentIdentityId={text(params.scopedAgentIdentityId)}
    />
  );
}
