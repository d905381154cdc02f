import {
  agentItemKey,
  projectItemKey,
  roomItemKey,
  type SidebarTreeItem,
  sessionItemKey,
} from '@/desktop/sidebar/sidebarTree';

export interface OpenPlace {
  projectKey: string | null;
  sessionId: string | null;
  roomId: string | null;
  agentId: string | null;
}

/**
 * The row of what is open beside the sidebar. That of a session counts also while its project is
 * closed, or opening the project again would scroll to it.
 */
export function findActiveItemKey(
  items: readonly SidebarTreeItem[],
  { projectKey, sessionId, roomId, agentId }: OpenPlace,
): string | null {
  if (projectKey && sessionId) return sessionItemKey(projectKey, sessionId);
  const keys = [
    roomId && roomItemKey(roomId),
    agentId && agentItemKey(agentId),
    projectKey && projectItemKey(projectKey),
  ];
  return keys.find((key) => key && items.some((item) => item.key === key)) || null;
}
