import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { roomWorkspaceHref } from '@/rooms/roomNavigation';
import { DesktopRoomManagementPanel } from './DesktopRoomManagementPanel';
import type { DesktopRoomManagementPage } from './managementPage';

const PATHS = {
  overview: '/(main)/spaces/details',
  members: '/(main)/spaces/members',
  invite: '/(main)/spaces/invite',
  manage: '/(main)/spaces/manage',
} as const;

/** One page of a room's management as a page of the workspace. */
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
      onNavigate={(page) => router.replace({ pathname: PATHS[page], params: { roomId } })}
      onBack={() => router.replace(roomWorkspaceHref(roomId))}
      onUnavailableBack={toRooms}
      onExitRoom={toRooms}
    />
  );
}
