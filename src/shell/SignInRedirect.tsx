import { Redirect, usePathname, useSegments } from 'expo-router';
import { useState } from 'react';
import { roomAuthRedirectPathname } from '@/model/roomPaths';

/** Turns a signed-out visitor of the signed-in group away, with the way back. */
export function SignInRedirect() {
  const [group] = useSegments();
  const pathname = usePathname();
  // Taken once: a moment later the router's path is that of the sign-in screen. It leaves the
  // group out, but only a path with its group is allowed as a way back.
  const [params] = useState(() =>
    group === '(main)'
      ? { redirect: roomAuthRedirectPathname(`/(main)${pathname === '/' ? '' : pathname}`) }
      : {},
  );
  return <Redirect href={{ pathname: '/(auth)/login', params }} />;
}
