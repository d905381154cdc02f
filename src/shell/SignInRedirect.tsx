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
import { keepLeftPage } from './leftPage';

interface Props {
  leadsBack?: boolean;
  /**
   * The account whose sign-in has ended on this page. After the next sign-in, only this account returns to
   * the page.
   */
  leftBy?: string;
}

/**
 * Redirects a signed-out person from the signed-in group to the sign-in. With `leadsBack`, they return to
 * this page afterwards.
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
    keepLeftPage(redirect, segments, root);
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
  // The router's path lacks the group, but only a path with its group is allowed here.
  return roomAuthRedirectPathname(`/(main)${pathname === '/' ? '' : pathname}`);
}
