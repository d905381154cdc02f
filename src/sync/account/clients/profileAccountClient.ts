import type { ProfileAvatar } from '@/model/account/authUser';
import { readMember } from '@/model/read/answers';
import { readAvatar } from '@/model/read/readAvatar';
import { deepEqual } from '@/model/value/deepEqual';
import { comparedWith } from '@/service/change';
import { avatarRequest } from '@/service/http/apiRequests';
import { changeAccount } from '@/service/http/httpClient';
import { getProfile, listDevices, revokeDevice, updateProfile } from '@/service/sign-in/profile';

/** The signed-in person's profile at the service. The errors are those of `authApi`. */
export const profileAccountClient = {
  getProfile,
  updateProfile,
  listDevices,
  revokeDevice,

  async setAvatar(body: BodyInit, contentType: string): Promise<ProfileAvatar> {
    const proof = await comparedWith(getProfile, async (before) => {
      const { avatar } = await getProfile();
      return deepEqual(avatar, before.avatar) ? null : avatar;
    });
    return changeAccount(
      async (send) =>
        readMember(
          await send('PUT /auth/me/avatar', {}, undefined, avatarRequest(body, contentType)),
          'avatar',
          readAvatar,
        ),
      proof,
    );
  },

  async removeAvatar(): Promise<void> {
    await changeAccount((send) => send('DELETE /auth/me/avatar', {}), {
      isMade: async () => !(await getProfile()).avatar,
    });
  },

  /** The service recognises a repeated request by its `operationId`. */
  async deleteAccount(operationId: string): Promise<void> {
    await changeAccount((send) => send('DELETE /auth/account', {}, { operationId }), 'repeatable');
  },
};
