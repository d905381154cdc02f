import type { ProfileAvatar } from '@/model/account/authUser';
import { readMember } from '@/model/read/answers';
import { readAvatar } from '@/model/read/readAvatar';
import { avatarRequest, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { getProfile, listDevices, revokeDevice, updateProfile } from '@/service/sign-in/profile';

/** The signed-in person's profile at the service. The errors are those of `authApi`. */
export const profileAccountClient = {
  getProfile,
  updateProfile,
  listDevices,
  revokeDevice,

  async setAvatar(body: BodyInit, contentType: string): Promise<ProfileAvatar> {
    const request = avatarRequest(body, contentType);
    return readMember(await authApi('/auth/me/avatar', request), 'avatar', readAvatar);
  },

  async removeAvatar(): Promise<void> {
    await authApi('/auth/me/avatar', { method: 'DELETE' });
  },

  /** The service recognises a repeated request by its `operationId`. */
  async deleteAccount(operationId: string): Promise<void> {
    await authApi('/auth/account', jsonRequest('DELETE', { operationId }));
  },
};
