/*
 * Connects the desktop's room routes to their screens. Each route takes its values from the
 * route's parameters and passes them through a text reader before a screen gets them. The
 * management routes share one component and differ only in the page they open.
 */
import { text, textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { DesktopRoomAgentChooserScreen } from './agents/DesktopRoomAgentChooserScreen';
import type { DesktopRoomManagementPage } from './management/DesktopRoomManagementPanel';
import { DesktopRoomManagementScreen } from './management/DesktopRoomManagementScreen';
import { DesktopRoomWorkspaceScreen } from './workspace/DesktopRoomWorkspaceScreen';

export function DesktopRoomWorkspaceRoute() {
  const params = useRouteParams();
  // The key gives each room its own workspace: when the room changes, React mounts a new one and
  // drops the old state. A change of the agent parameters alone only updates the props.
  return (
    <DesktopRoomWorkspaceScreen
      key={text(params.roomId)}
      roomId={textOrEmpty(params.roomId)}
      initialAgentSessionId={text(params.agentSessionId)}
      scopedAgentSessionId={text(params.scopedAgentSessionId)}
      scopedAgentIdentityId={text(params.scopedAgentIdentityId)}
    />
  );
}

export function DesktopRoomAgentChooserRoute() {
  const { roomId, agentIdentityId } = useRouteParams();
  return (
    <DesktopRoomAgentChooserScreen
      roomId={textOrEmpty(roomId)}
      agentIdentityId={textOrEmpty(agentIdentityId)}
    />
  );
}

function Management({ page }: { page: DesktopRoomManagementPage }) {
  const { roomId } = useRouteParams();
  return <DesktopRoomManagementScreen roomId={textOrEmpty(roomId)} page={page} />;
}

export const DesktopRoomDetailsRoute = () => <Management page="overview" />;
export const DesktopRoomInviteRoute = () => <Management page="invite" />;
export const DesktopRoomManageRoute = () => <Management page="manage" />;
export const DesktopRoomMembersRoute = () => <Management page="members" />;
