import {
  Redirect,
  useGlobalSearchParams,
  usePathname,
  useRootNavigationState,
  useSegments,
} from 'expo-router';
import { useState } from 'react';
import * as read from '@/model/read/fields';
import { roomAuthRedirectPathname } from '@/model/room/roomPaths';
import { roomPath } from '@/rooms/roomNavigation';
import { rememberReturnPage } from './returnPage';

interface Props {
  leadsBack?: boolean;
  /**
   * The account that was signed out on this page. After the next sign-in, only this account returns to the
   * page.
   */
  leftBy?: string;
}

/**
 * Shown in place of a signed-in screen when nobody is signed in. Redirects to the sign-in. With
 * `leadsBack`, the person returns to this page afterwards.
 */
export function SignInRedirect({ leadsBack = true, leftBy }: Props) {
  const segments = useSegments();
  const root = useRootNavigationState();
  const pathname = usePathname();
  const query = useGlobalSearchParams();
  // Computed only once, because a moment later the router's path is that of the sign-in screen.
  const [params] = useState(() => {
    if (!leadsBack || segments[0] !== '(main)') return {};
    const redirect = returnPath(pathname, query);
    rememberReturnPage(redirect, segments, root);
    return { redirect, leftBy };
  });
  return <Redirect href={{ pathname: '/(auth)/login', params }} />;
}

/**
 * The path to return to after the sign-in. It may contain the token of an invitation, so it is never
 * logged.
 */
function returnPath(pathname: string, query: Record<string, unknown>): string {
  const roomId = read.text(query.roomId);
  if (roomId) return roomPath(roomId, read.text(query.invite));
  // The path to return to must contain the route group "(main)", which the router leaves out.
  return roomAuthRedirectPathname(`/(main)${pathname === '/' ? '' : pathname}`);
}
