import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';

/** Phones and the desktop keep a copy of the account; a guest's browser does not. */
export const isAccountReplicaSyncEnabled = (): boolean => surface !== 'browser';

/**
 * Calls `start` for the signed-in account, and again after each change of the account. Before that, it calls
 * the function that the last `start` has returned. Call the function that `whileSignedIn` returns to end this.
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
