import type { AuthUser } from '@/model/account/authUser';
import type { ProfileDevice } from '@/model/account/profileDevice';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import { readList, readMember } from '@/model/read/answers';
import { readAuthUser } from '@/model/read/readAuthUser';
import { readProfileDevice } from '@/model/read/readProfileDevice';
import { apiPath } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { makeChange, makeOrFind } from '@/service/makeChange';

/**
 * The requests about the account that signing in needs. `profileAccountClient` has these and all others.
 */

export async function getProfile(): Promise<AuthUser> {
  return readMember(await authApi('/auth/me'), 'user', readAuthUser);
}

export function updateProfile(name: string): Promise<AuthUser> {
  const request = { method: 'PATCH', body: JSON.stringify({ name }) };
  return makeOrFind(
    async () => readMember(await authApi('/auth/me', request), 'user', readAuthUser),
    async () => {
      const held = await getProfile();
      return held.name === name && !held.nameSetupRequired ? held : null;
    },
  );
}

export async function listDevices(): Promise<ProfileDevice[]> {
  return readList({ devices: await authApi('/auth/devices') }, 'devices', readProfileDevice);
}

/** Ends the sign-in of one of the account's devices, whose tokens are refused from then on. */
export async function revokeDevice(deviceId: string): Promise<void> {
  await makeChange(
    () => authApi(apiPath`/auth/devices/${deviceId}`, { method: 'DELETE' }).catch(unlessGone),
    async () => (await listDevices()).every(({ id }) => id !== deviceId),
  );
}
