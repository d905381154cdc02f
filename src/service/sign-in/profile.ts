import type { AuthUser } from '@/model/account/authUser';
import type { ProfileDevice } from '@/model/account/profileDevice';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import { lacks, readList, readMember } from '@/model/read/answers';
import { readAuthUser } from '@/model/read/readAuthUser';
import { readProfileDevice } from '@/model/read/readProfileDevice';
import { authApi, changeAccount } from '@/service/http/httpClient';

/** The account requests that the sign-in needs. `profileAccountClient` contains these and all others. */

const readUser = (answer: unknown) => readMember(answer, 'user', readAuthUser);

export const getProfile = async (): Promise<AuthUser> => readUser(await authApi('/auth/me'));

export const updateProfile = (name: string): Promise<AuthUser> =>
  changeAccount(async (send) => readUser(await send('PATCH /auth/me', {}, { name })), {
    async find() {
      const profile = await getProfile();
      return profile.name === name && !profile.nameSetupRequired ? profile : null;
    },
  });

const readDevices = async () =>
  readList({ devices: await authApi('/auth/devices') }, 'devices', readProfileDevice);

/** The ids of the devices that this device has signed out, oldest first. */
const signedOut: string[] = [];

export async function listDevices(): Promise<ProfileDevice[]> {
  const before = signedOut.length;
  const devices = await readDevices();
  // The list may be older than a sign-out that was answered first.
  const meanwhile = signedOut.slice(before);
  return devices.filter(({ id }) => !meanwhile.includes(id));
}

/** Signs out one of the account's devices. The service refuses the tokens of this device from now on. */
export async function revokeDevice(deviceId: string): Promise<void> {
  await changeAccount(
    (send) => send('DELETE /auth/devices/:deviceId', { deviceId }).catch(unlessGone),
    { isMade: async () => lacks(await readDevices(), deviceId) },
  );
  signedOut.push(deviceId);
}
