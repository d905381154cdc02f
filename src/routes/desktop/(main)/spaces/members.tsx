import { DesktopRoomManagementScreen } from '@/desktop/rooms/management/DesktopRoomManagementScreen';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function DesktopRoomMembersRoute() {
  const { roomId } = useRouteParams();
  return <DesktopRoomManagementScreen roomId={textOrEmpty(roomId)} page="members" />;
}
