import { createStore } from 'zustand/vanilla';
import type { AuthUser } from '@/model/account/authUser';
import { currentOnly } from '@/model/async/currentOnly';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { readable } from '@/model/screen/screenModel';
import { type Outage, outageOf } from '@/service/http/outage';
import { useAuthStore } from '@/service/sign-in/authStore';
import { replaceUser } from '@/service/sign-in/storedSession';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';

export interface ProfileEditorState {
  editing: boolean;
  /** The nickname that the dialog opened with. */
  initialName: string;
  draft: string;
  saving: boolean;
  /** True from the opening of the picker until the picture is stored. */
  avatarBusy: boolean;
}

interface Dependencies {
  /** A square JPEG, or null when none was chosen. */
  pickAvatar(): Promise<Uint8Array<ArrayBuffer> | null>;
  tell(failure: 'profile_nickname_save_failed' | 'profile_avatar_save_failed' | Outage): void;
}

export type ProfileEditor = ReturnType<typeof createProfileEditor>;

/** Edits the nickname and the picture of an account, for as long as this account is signed in. */
export function createProfileEditor(userId: string, { pickAvatar, tell }: Dependencies) {
  const store = createStore<ProfileEditorState>()(() => ({
    editing: false,
    initialName: '',
    draft: '',
    saving: false,
    avatarBusy: false,
  }));
  const { getState, setState } = store;
  const refreshes = currentOnly();

  function signedInUser(): AuthUser | null {
    const { user } = useAuthStore.getState();
    return user?.id === userId ? user : null;
  }

  async function storeChange(change: Partial<AuthUser>): Promise<void> {
    // The answer to an earlier request for the profile would undo the change, so it is ignored.
    refreshes.cancel();
    const user = signedInUser();
    if (user) await replaceUser({ ...user, ...change });
  }

  async function saveAvatar(picture: Uint8Array<ArrayBuffer>): Promise<void> {
    try {
      await storeChange({ avatar: await profileAccountClient.setAvatar(picture, 'image/jpeg') });
    } catch (error) {
      if (signedInUser()) tell(outageOf(error) ?? 'profile_avatar_save_failed');
    }
  }

  return {
    ...readable(store),

    /** Loads the profile. If this fails, the stored profile is kept. */
    async refresh(): Promise<void> {
      const isCurrent = refreshes.begin();
      await profileAccountClient
        .getProfile()
        .then((user) => (isCurrent() ? replaceUser(user) : undefined))
        .catch(() => {});
    },

    editNickname(): void {
      const initialName = signedInUser()?.name ?? '';
      setState({ editing: true, initialName, draft: initialName });
    },
    changeDraft: (draft: string) => setState({ draft }),
    cancelNickname: () => setState({ editing: false }),

    /** Sends the draft as it was typed, even if it is empty. The service decides whether it is valid. */
    async saveNickname(): Promise<void> {
      const { saving, initialName, draft } = getState();
      if (saving) return;
      // An unchanged name is not sent, because it would replace a name that another device has saved
      // meanwhile. A provisional name is sent even if it is unchanged, because this confirms the name.
      const isProvisional = signedInUser()?.nameSetupRequired;
      if (draft && draft === initialName && !isProvisional) return setState({ editing: false });
      setState({ saving: true });
      try {
        const { name, nameSetupRequired } = await profileAccountClient.updateProfile(draft);
        await storeChange({ name, nameSetupRequired });
        setState({ editing: false });
      } catch (error) {
        if (signedInUser()) tell(failureKey(error, 'profile_nickname_save_failed'));
      } finally {
        setState({ saving: false });
      }
    },

    async chooseAvatar(): Promise<void> {
      if (getState().avatarBusy) return;
      setState({ avatarBusy: true });
      try {
        const picture = await pickAvatar();
        if (picture && signedInUser()) await saveAvatar(picture);
      } catch {
        if (signedInUser()) tell('profile_avatar_save_failed');
      } finally {
        setState({ avatarBusy: false });
      }
    },
  };
}
