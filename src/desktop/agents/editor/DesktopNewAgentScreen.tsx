import { useAccountId } from '@/agents/agentPorts';
import { roomOfNewAgent } from '@/agents/editor/editorRoutes';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { DesktopAgentEditorPage } from './DesktopAgentEditorPage';

export function DesktopNewAgentScreen() {
  const forRoomId = roomOfNewAgent(useRouteParams());
  const accountId = useAccountId();
  if (!accountId) return null;
  return <DesktopAgentEditorPage key={accountId} agent={null} forRoomId={forRoomId} />;
}
