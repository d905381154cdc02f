import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';

/** Phones and the desktop keep a copy of the account; a guest's browser does not. */
export const isAccountReplicaSyncEnabled = (): boolean => surface !== 'browser';

/**
 * Calls `start` for the account that is signed in. The function that `start` returns is called when the
 * account changes, and at the end. The end comes when the returned function is called. A renewed token
 * changes nothing.
 */
export function whileSignedIn(start: (accountId: string) => () => void): () => void {
  if (!isAccountReplicaSyncEnabled()) return () => {};
  let accountId: string | undefined;
  let tearDown: (() => void) | undefined;

  const follow = () => {
    const signedIn = useAuthStore.getState().user?.id;
    if (signedIn === accountId) return;
    accountId = signedIn;
    tearDown?.();
    tearDown = signedIn ? start(signedIn) : undefined;
  };

  const unsubscribe = useAuthStore.subscribe(follow);
  follow();
  return () => {
    unsubscribe();
    tearDown?.();
    tearDown = undefined;
  };
}
