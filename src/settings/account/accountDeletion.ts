import { createStore } from 'zustand/vanilla';
import { delay } from '@/model/async/delay';
import { isDenied } from '@/model/failure/apiErrorStatus';
import { readable } from '@/model/screen/screenModel';
import { randomUUID } from '@/platform/crypto';
import { useAuthRecovery } from '@/service/sign-in/authRecovery';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  forgetDeletion,
  noteDeletion,
  notedDeletion,
  restoreDeletionNote,
} from '@/storage/documents/deletionNote';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';
import { leaveAccount } from './signOut';

interface Outcomes {
  tell(failure: 'account_delete_failed' | 'account_delete_unknown'): void;
  /** The account is gone from the phone, and nobody is signed in. */
  onLeft(): void;
}

const PATIENCE_MS = 60_000;
const PAUSE_MS = 2000;

const isSignedIn = (accountId: string) => useAuthStore.getState().user?.id === accountId;

/**
 * Deletes an account. The service ends its sign-ins at once, which the phone may learn before the
 * answer or in place of it. So after an attempt without a clear answer, the end of the sign-in
 * counts as the answer.
 */
export function createAccountDeletion(accountId: string, { tell, onLeft }: Outcomes) {
  const store = createStore(() => ({ deleting: false }));
  const { getState, setState } = store;
  let operationId: string | undefined;
  let mayBeDeleted = false;

  async function attempt(operation: string): Promise<'deleted' | 'refused' | 'unknown'> {
    try {
      await profileAccountClient.deleteAccount(operation);
      return 'deleted';
    } catch (error) {
      mayBeDeleted ||= !isDenied(error);
      if (!isSignedIn(accountId)) return mayBeDeleted ? 'deleted' : 'refused';
      return isDenied(error) ? 'refused' : 'unknown';
    }
  }

  return {
    ...readable(store),

    async deleteAccount(): Promise<void> {
      // A question may stay open beyond the sign-in that it was asked in.
      if (getState().deleting || !isSignedIn(accountId)) return;
      setState({ deleting: true });
      operationId ??= randomUUID();
      await noteDeletion(accountId);

      const giveUpAt = performance.now() + PATIENCE_MS;
      let outcome = await attempt(operationId);
      while (outcome === 'unknown' && performance.now() < giveUpAt) {
        await delay(PAUSE_MS);
        // Somebody else may be signed in by now, whose account must not be asked for.
        outcome = isSignedIn(accountId) ? await attempt(operationId) : 'deleted';
      }

      if (outcome === 'deleted') {
        await leaveAccount(accountId);
        forgetDeletion(accountId);
        if (!useAuthStore.getState().user) onLeft();
        return;
      }
      setState({ deleting: false });
      if (outcome === 'refused') {
        mayBeDeleted = false;
        forgetDeletion(accountId);
        tell('account_delete_failed');
      } else {
        leaveWithSignIn(accountId);
        tell('account_delete_unknown');
      }
    },
  };
}

/** Takes the account off this device once its sign-in has ended, unless the note is gone by then. */
function leaveWithSignIn(accountId: string): void {
  const unsubscribe = useAuthStore.subscribe(leaveIfEnded);
  function leaveIfEnded(): void {
    if (isSignedIn(accountId)) return;
    unsubscribe();
    if (notedDeletion() !== accountId) return;
    void leaveAccount(accountId).then(() => forgetDeletion(accountId));
  }
  leaveIfEnded();
}

/**
 * For the start of the app, once the sign-in is restored. The app may have been closed while an account
 * was being deleted, whose drafts and unsent messages would stay here for ever.
 */
export async function finishDeletion(): Promise<void> {
  // On a locked phone nobody knows who is signed in.
  if (useAuthRecovery.getState().issue === 'credential-store-unavailable') return;
  await restoreDeletionNote();
  const accountId = notedDeletion();
  if (accountId) leaveWithSignIn(accountId);
}
