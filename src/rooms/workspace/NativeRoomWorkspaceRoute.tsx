/*
 * Passes the route's parameters to the workspace screen as text: the room's id through
 * `textOrEmpty`, the ids of the agent and sessions through `text`.
 */
import { text, textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { RoomWorkspaceScreen } from './RoomWorkspaceScreen';

export function NativeRoomWorkspaceRoute() {
  const params = useRouteParams();
  return (
    <RoomWorkspaceScreen
      roomId={textOrEmpty(params.roomId)}
      initialAgentSessionId={text(params.agentSessionId)}
      scopedAgentSessionId={text(params.scopedAgentSessionId)}
      scopedAgentIdentityId={text(params.scopedAgentIdentityId)}
    />
  );
}
