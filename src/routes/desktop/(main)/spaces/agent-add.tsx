import { DesktopRoomAgentAddScreen } from '@/desktop/rooms/agents/add/DesktopRoomAgentAddScreen';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function DesktopRoomAgentAddRoute() {
  const { roomId, createdAgentId } = useRouteParams();
  return (
    <DesktopRoomAgentAddScreen
      roomId={textOrEmpty(roomId)}
      createdAgentId={textOrEmpty(createdAgentId)}
    />
  );
}
