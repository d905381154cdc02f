import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';

/** Phones and the desktop keep a copy of the account; a guest's browser does not. */
export const isAccountReplicaSyncEnabled = (): boolean => surface !== 'browser';

/**
 * Keeps one instance running for whoever is signed in, until the returned function is called.
 * `start` gives the instance's teardown. A renewed token is the same account and changes nothing.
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
