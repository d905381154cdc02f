import {
  agentItemKey,
  projectItemKey,
  roomItemKey,
  type SidebarTreeItem,
  sessionItemKey,
} from '@/desktop/sidebar/sidebarTree';

export interface CurrentPlace {
  projectKey: string | null;
  sessionId: string | null;
  roomId: string | null;
  agentId: string | null;
}

/**
 * The key of the row whose page is open. For a session, the key stays the same while its project is closed
 * and hides the row. If the key changed, reopening the project would scroll to the session.
 */
export function findActiveItemKey(
  items: readonly SidebarTreeItem[],
  { projectKey, sessionId, roomId, agentId }: CurrentPlace,
): string | null {
  if (projectKey && sessionId) return sessionItemKey(projectKey, sessionId);
  const keys = [
    roomId && roomItemKey(roomId),
    agentId && agentItemKey(agentId),
    projectKey && projectItemKey(projectKey),
  ];
  return keys.find((key) => key && items.some((item) => item.key === key)) || null;
}
