import { DesktopRoomAgentChooserScreen } from '@/desktop/rooms/agents/DesktopRoomAgentChooserScreen';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function DesktopRoomAgentChooserRoute() {
  const { roomId, agentIdentityId } = useRouteParams();
  return (
    <DesktopRoomAgentChooserScreen
      roomId={textOrEmpty(roomId)}
      agentIdentityId={textOrEmpty(agentIdentityId)}
    />
  );
}
