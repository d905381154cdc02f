/*
 * Reads the account and its devices and changes the account's name, each with one request through
 * `authApi`. The user is taken from the answer as it is, whereas the devices go through
 * `readList`.
 */
import type { AuthUser } from '@/model/authUser';
import type { ProfileDevice } from '@/model/profileDevice';
import { readList } from '@/model/read/answers';
import { readProfileDevice } from '@/model/read/readProfileDevice';
import { authApi } from '@/service/httpClient';

/** What signing in itself asks about the account; `profileAccountClient` offers these and the rest. */

export async function getProfile(): Promise<AuthUser> {
  return (await authApi<{ user: AuthUser }>('/auth/me')).user;
}

export async function updateProfile(name: string): Promise<AuthUser> {
  const request = { method: 'PATCH', body: JSON.stringify({ name }) };
  return (await authApi<{ user: AuthUser }>('/auth/me', request)).user;
}

export async function listDevices(): Promise<ProfileDevice[]> {
  // The answer is wrapped in an object because `readList` is given the name of a field to read.
  return readList({ devices: await authApi('/auth/devices') }, 'devices', readProfileDevice);
}
