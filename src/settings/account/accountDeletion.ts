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
import { removeAccountFromDevice } from './signOut';

interface Screen {
  tell(failure: 'account_delete_failed' | 'account_delete_unknown'): void;
  /** Called when the account was removed from the phone and nobody is signed in. */
  onLeft(): void;
}

/** How long the request is repeated while there is no clear answer. */
const PATIENCE_MS = 60_000;
const PAUSE_MS = 2000;

type Outcome = 'deleted' | 'failed' | 'unknown';

const isSignedIn = (accountId: string) => useAuthStore.getState().user?.id === accountId;

/**
 * Deletes an account. The service signs the account out on all devices before it answers, and the answer may be
 * lost. An expired sign-in is refused in the same way. So the profile is read first: if the sign-in is still valid
 * and the person is signed out afterwards, the account was deleted.
 */
export function createAccountDeletion(accountId: string, { tell, onLeft }: Screen) {
  const store = createStore(() => ({ deleting: false }));
  const { getState, setState } = store;
  let operationId: string | undefined;

  async function attempt(operation: string): Promise<Outcome> {
    try {
      await profileAccountClient.deleteAccount(operation);
      return 'deleted';
    } catch (error) {
      if (!isSignedIn(accountId)) return 'deleted';
      return isDenied(error) ? 'failed' : 'unknown';
    }
  }

  async function attemptUntilClear(operation: string): Promise<Outcome> {
    const mayBeDeleted = notedDeletion() === accountId;
    try {
      await profileAccountClient.getProfile();
    } catch {
      if (!mayBeDeleted) return 'failed';
      return isSignedIn(accountId) ? 'unknown' : 'deleted';
    }
    await noteDeletion(accountId);
    if (!isSignedIn(accountId)) return 'failed';
    const giveUpAt = performance.now() + PATIENCE_MS;
    let outcome = await attempt(operation);
    while (outcome === 'unknown' && performance.now() < giveUpAt) {
      await delay(PAUSE_MS);
      // If somebody else has signed in meanwhile, the request is not repeated, because it would delete that
      // person's account.
      outcome = isSignedIn(accountId) ? await attempt(operation) : 'deleted';
    }
    return outcome;
  }

  return {
    ...readable(store),

    async deleteAccount(): Promise<void> {
      // The person may have been signed out while the confirmation dialog was open.
      if (getState().deleting || !isSignedIn(accountId)) return;
      setState({ deleting: true });
      operationId ??= randomUUID();
      const outcome = await attemptUntilClear(operationId);
      if (outcome === 'deleted') {
        await removeAccountFromDevice(accountId);
        forgetDeletion(accountId);
        if (!useAuthStore.getState().user) onLeft();
        return;
      }
      setState({ deleting: false });
      if (outcome === 'failed') {
        forgetDeletion(accountId);
        tell('account_delete_failed');
      } else {
        removeOnceSignedOut(accountId);
        tell('account_delete_unknown');
      }
    },
  };
}

/**
 * Removes the account from this device as soon as the account is signed out. If the account turns out to
 * exist still, the note of its deletion (`deletionNote.ts`) is removed before that, and the data stays.
 */
function removeOnceSignedOut(accountId: string): void {
  const unsubscribe = useAuthStore.subscribe(removeIfSignedOut);
  function removeIfSignedOut(): void {
    if (isSignedIn(accountId)) return;
    unsubscribe();
    if (notedDeletion() !== accountId) return;
    void removeAccountFromDevice(accountId).then(() => forgetDeletion(accountId));
  }
  removeIfSignedOut();
}

/**
 * Called at the start of the app. If the app was closed while an account was being deleted, the account's
 * drafts and unsent messages are still on the device. They are deleted as soon as the account is signed out.
 */
export async function finishDeletion(): Promise<void> {
  // While the phone is locked, the app can't read who is signed in. This function runs again after the phone
  // was unlocked.
  if (useAuthRecovery.getState().issue === 'credential-store-unavailable') return;
  await restoreDeletionNote();
  const accountId = notedDeletion();
  if (accountId) removeOnceSignedOut(accountId);
}
