import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { randomUUID } from '@/platform/crypto';
import { ApiError } from '@/service/http/apiError';
import { useAuthStore } from '@/service/sign-in/authStore';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';
import { leaveAccount } from './signOut';

interface Outcomes {
  onFailed(): void;
  /** The account is gone from the phone, and nobody is signed in. */
  onLeft(): void;
}

/**
 * Deletes an account. The service ends its sign-ins at once, which the phone may learn before the
 * answer or in place of it. So after an attempt without a clear refusal, the end of the sign-in
 * counts as the answer.
 */
export function createAccountDeletion(accountId: string, { onFailed, onLeft }: Outcomes) {
  const store = createStore(() => ({ deleting: false }));
  const { getState, setState } = store;
  let operationId: string | undefined;
  let mayBeDeleted = false;
  let unsubscribe: (() => void) | undefined;

  const isSignedIn = () => useAuthStore.getState().user?.id === accountId;
  const hasEnded = () => mayBeDeleted && !isSignedIn();

  async function leave(): Promise<void> {
    mayBeDeleted = false;
    await leaveAccount(accountId);
    if (!useAuthStore.getState().user) onLeft();
  }

  return {
    ...readable(store),
    start() {
      unsubscribe = useAuthStore.subscribe(() => {
        if (!getState().deleting && hasEnded()) void leave();
      });
    },
    stop: () => unsubscribe?.(),

    async deleteAccount(): Promise<void> {
      // A question may stay open beyond the sign-in that it was asked in.
      if (getState().deleting || !isSignedIn()) return;
      setState({ deleting: true });
      operationId ??= randomUUID();
      try {
        await profileAccountClient.deleteAccount(operationId);
      } catch (error) {
        mayBeDeleted ||= !(error instanceof ApiError && error.status < 500);
        if (!hasEnded()) {
          setState({ deleting: false });
          return onFailed();
        }
      }
      await leave();
    },
  };
}
