import type { AuthUser } from '@/model/account/authUser';
import type { ProfileDevice } from '@/model/account/profileDevice';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import { readList, readMember } from '@/model/read/answers';
import { readAuthUser } from '@/model/read/readAuthUser';
import { readProfileDevice } from '@/model/read/readProfileDevice';
import { apiPath } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { makeChange, makeOrFind } from '@/service/makeChange';

/** The account requests that the sign-in needs. `profileAccountClient` contains these and all others. */

export async function getProfile(): Promise<AuthUser> {
  return readMember(await authApi('/auth/me'), 'user', readAuthUser);
}

export function updateProfile(name: string): Promise<AuthUser> {
  const request = { method: 'PATCH', body: JSON.stringify({ name }) };
  return makeOrFind(
    async () => readMember(await authApi('/auth/me', request), 'user', readAuthUser),
    async () => {
      const profile = await getProfile();
      return profile.name === name && !profile.nameSetupRequired ? profile : null;
    },
  );
}

export async function listDevices(): Promise<ProfileDevice[]> {
  return readList({ devices: await authApi('/auth/devices') }, 'devices', readProfileDevice);
}

/** Signs out one of the account's devices. The service refuses the tokens of this device from now on. */
export async function revokeDevice(deviceId: string): Promise<void> {
  await makeChange(
    () => authApi(apiPath`/auth/devices/${deviceId}`, { method: 'DELETE' }).catch(unlessGone),
    async () => (await listDevices()).every(({ id }) => id !== deviceId),
  );
}
