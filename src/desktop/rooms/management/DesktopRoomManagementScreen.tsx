import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { roomWorkspaceHref } from '@/rooms/roomNavigation';
import { roomPageHref } from '@/rooms/settings/roomPages';
import {
  type DesktopRoomManagementPage,
  DesktopRoomManagementPanel,
} from './DesktopRoomManagementPanel';

/** Shows one page of a room's management in the window itself, not in a dialog. */
export function DesktopRoomManagementScreen(props: {
  roomId: string;
  page: DesktopRoomManagementPage;
}) {
  const { roomId } = props;
  const router = useDesktopNavigationRouter();
  const toRooms = () => router.replace('/(main)/spaces');
  return (
    <DesktopRoomManagementPanel
      {...props}
      onNavigate={(page) => router.replace(roomPageHref(page, roomId))}
      onBack={() => router.replace(roomWorkspaceHref(roomId))}
      onUnavailableBack={toRooms}
      onExitRoom={toRooms}
    />
  );
}
