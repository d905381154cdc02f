import { useGlobalSearchParams, usePathname } from 'expo-router';
import { getActiveSidebarProjectKey } from '@/desktop/sidebar/projects/projectNavigation';
import { agentIdOfPath, sessionIdOfPath } from '@/desktop/window/place/recoveryHref';
import type { Session } from '@/model/session/session';
import { getActiveRoomNavigationId } from '@/rooms/roomNavigation';
import type { CurrentPlace } from './activeSidebarItem';

/** The page that is open beside the sidebar. `sessions` are the sessions that are listed under projects. */
export function useSidebarPlace(sessions: readonly Session[]): CurrentPlace & { pathname: string } {
  const pathname = usePathname();
  const { machineId, workDir, roomId } = useGlobalSearchParams();
  const openId = sessionIdOfPath(pathname);
  return {
    pathname,
    projectKey: getActiveSidebarProjectKey({ pathname, machineId, workDir, sessions }),
    sessionId: sessions.some(({ id }) => id === openId) ? openId : null,
    roomId: getActiveRoomNavigationId({ pathname, roomId }),
    agentId: agentIdOfPath(pathname),
  };
}
