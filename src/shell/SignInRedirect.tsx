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
  /** The account whose sign-in has ended on this page: it alone is led back. */
  leftBy?: string;
}

/** Turns a signed-out visitor of the signed-in group away, as a rule with the way back. */
export function SignInRedirect({ leadsBack = true, leftBy }: Props) {
  const segments = useSegments();
  const root = useRootNavigationState();
  const pathname = usePathname();
  const query = useGlobalSearchParams();
  // Taken once: a moment later the router's path is that of the sign-in screen.
  const [params] = useState(() => {
    if (!leadsBack || segments[0] !== '(main)') return {};
    const redirect = wayBack(pathname, query);
    keepLeftPage(redirect, segments, root);
    return { redirect, leftBy };
  });
  return <Redirect href={{ pathname: '/(auth)/login', params }} />;
}

/** It may carry the token of an invitation, and is never logged. */
function wayBack(pathname: string, query: Record<string, unknown>): string {
  const roomId = read.text(query.roomId);
  if (roomId) return roomPath(roomId, read.text(query.invite));
  // The router leaves the group out, but only a path with its group is allowed as a way back.
  return roomAuthRedirectPathname(`/(main)${pathname === '/' ? '' : pathname}`);
}
