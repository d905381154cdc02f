import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';

/** Phones and the desktop keep a copy of the account; a guest's browser does not. */
export const isAccountReplicaSyncEnabled = (): boolean => surface !== 'browser';

/**
 * Runs work for the signed-in account: `start` begins the work, and returns the function that ends it. When
 * the account changes, the old work is ended and new work begins. The returned function ends everything.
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
