import { useAccountId } from '@/agents/agentPorts';
import { textOrEmpty } from '@/model/read/fields';
import { RETURN_TO_ADDING } from '@/rooms/agents/roomAgentRoutes';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { DesktopAgentEditorPage } from './DesktopAgentEditorPage';

export function DesktopNewAgentScreen() {
  const { returnTo, roomId } = useRouteParams();
  const accountId = useAccountId();
  if (!accountId) return null;
  const forRoomId = returnTo === RETURN_TO_ADDING ? textOrEmpty(roomId) : '';
  return <DesktopAgentEditorPage key={accountId} agent={null} forRoomId={forRoomId} />;
}
