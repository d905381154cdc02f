import { create } from 'zustand';
import type { AuthUser } from '@/model/account/authUser';
import { jsonRequest } from '@/service/http/apiRequests';
import { api } from '@/service/http/httpClient';
import { useAuthStore } from '@/service/sign-in/authStore';
import { updateProfile } from '@/service/sign-in/profile';
import { replaceUser } from '@/service/sign-in/storedSession';

export interface NicknameSetupRequest {
  /** The provisional name. */
  name: string;
  /** The account that the name is for; absent for a guest in one room. */
  accountId?: string;
  save(name: string): Promise<void>;
}

export interface NicknamePrompt extends NicknameSetupRequest {
  id: number;
  /** Closes the prompt, saved or skipped. */
  finish(): void;
}

/** Comes with a verified phone number whose owner has no nickname yet. */
export interface GuestNicknameSetup {
  token: string;
  name: string;
}

export const useNicknamePrompt = create<{ prompt: NicknamePrompt | null }>()(() => ({
  prompt: null,
}));

let lastId = 0;

/** Opens the one nickname prompt in place of an earlier one; settles when it is closed. */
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

/** Asks for a nickname after a person's first sign-in. The app does not wait for it. */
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

/** Asks a guest, who is not signed in. The token in `setup` identifies the person. */
export async function offerScopedNicknameSetup(
  setup: GuestNicknameSetup | null | undefined,
): Promise<void> {
  if (!setup) return;
  await requestNicknameSetup({
    name: setup.name,
    async save(name) {
      await api('/auth/nickname-setup', {
        ...jsonRequest('PATCH', { token: setup.token, name }),
        credentials: 'omit',
      });
    },
  });
}
