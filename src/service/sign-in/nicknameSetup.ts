import { create } from 'zustand';
import type { AuthUser } from '@/model/account/authUser';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { UnconfirmedChangeError } from '@/model/failure/unconfirmedChange';
import { changePublicly } from '@/service/http/httpClient';
import type { SendChange } from '@/service/http/serviceChanges';
import { useAuthStore } from '@/service/sign-in/authStore';
import { updateProfile } from '@/service/sign-in/profile';
import { replaceUser } from '@/service/sign-in/storedSession';

export interface NicknameSetupRequest {
  /** The name that the service has chosen, until the person enters their own. */
  name: string;
  /** The account that gets the name. Absent for a guest, who has access to one room only. */
  accountId?: string;
  save(name: string): Promise<void>;
}

export interface NicknamePrompt extends NicknameSetupRequest {
  id: number;
  /** Closes the prompt, whether the person has saved a name or not. */
  finish(): void;
}

/** Part of the answer when a guest has verified their phone number and has no nickname yet. */
export interface GuestNicknameSetup {
  token: string;
  name: string;
}

export const useNicknamePrompt = create<{ prompt: NicknamePrompt | null }>()(() => ({
  prompt: null,
}));

let lastId = 0;

/** Opens the prompt for a nickname, and closes an earlier one. Resolves when the new prompt is closed. */
export function requestNicknameSetup(request: NicknameSetupRequest): Promise<void> {
  useNicknamePrompt.getState().prompt?.finish();
  return new Promise((resolve) => {
    const prompt: NicknamePrompt = {
      ...request,
      id: ++lastId,
      finish() {
        if (useNicknamePrompt.getState().prompt === prompt) {
          useNicknamePrompt.setState({ prompt: null });
        }
        resolve();
      },
    };
    useNicknamePrompt.setState({ prompt });
  });
}

/** Asks for a nickname after a person's first sign-in. The app does not wait for the answer. */
export function offerAccountNicknameSetup(user: AuthUser): void {
  if (!user.nameSetupRequired) return;
  void requestNicknameSetup({
    name: user.name,
    accountId: user.id,
    async save(name) {
      if (useAuthStore.getState().user?.id !== user.id) return;
      await replaceUser(await updateProfile(name));
    },
  });
}

/** Asks a guest for a nickname. Guests are not signed in, so the token in `setup` identifies the person. */
export async function offerScopedNicknameSetup(
  setup: GuestNicknameSetup | null | undefined,
): Promise<void> {
  if (!setup) return;
  await requestNicknameSetup({
    name: setup.name,
    save: (name) => saveGuestName(setup.token, name),
  });
}

/**
 * The token works once. If it has no effect when the request is repeated after a lost answer, the name was saved.
 * If it has no effect at first, it may have expired, or a browser may have sent the request twice.
 */
async function saveGuestName(token: string, name: string): Promise<void> {
  const save = (send: SendChange) =>
    send('PATCH /auth/nickname-setup', {}, { token, name }, { credentials: 'omit' });
  const isUsed = (error: unknown) => isRefusal(error, 'GONE');
  try {
    await changePublicly(save, {
      async isMade(wasRefused) {
        if (wasRefused) return false;
        await changePublicly(save, 'repeatable').catch((error) => {
          if (!isUsed(error)) throw error;
        });
        return true;
      },
    });
  } catch (error) {
    throw isUsed(error) ? new UnconfirmedChangeError() : error;
  }
}
