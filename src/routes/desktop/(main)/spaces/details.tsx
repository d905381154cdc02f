import { DesktopRoomManagementScreen } from '@/desktop/rooms/management/DesktopRoomManagementScreen';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';

export default function DesktopRoomDetailsRoute() {
  const { roomId } = useRouteParams();
  return <DesktopRoomManagementScreen roomId={textOrEmpty(roomId)} page="overview" />;
}
