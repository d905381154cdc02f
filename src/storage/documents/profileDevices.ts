import { create } from 'zustand';
import type { ProfileDevice } from '@/model/account/profileDevice';
import { listOf } from '@/model/read/fields';
import { readProfileDevice } from '@/model/read/readProfileDevice';
import { getItem, removeItem, setItem } from '@/platform/keyValue';

/** The devices on which the account is signed in, as the settings list them. */
interface ProfileDevicesState {
  /** The account that `devices` belongs to. */
  userId: string | null;
  devices: ProfileDevice[];
  /** Whether the cache or the service has provided a list for this account. */
  loaded: boolean;
  refreshing: boolean;
}

const EMPTY: ProfileDevicesState = { userId: null, devices: [], loaded: false, refreshing: false };

export const useProfileDevicesStore = create<ProfileDevicesState>()(() => EMPTY);

const storageKey = (userId: string) => `vantorel_profile_devices:${userId}`;

/** Shows the cached list until the service has answered. */
export async function hydrateProfileDevices(userId: string | null | undefined): Promise<void> {
  if (!userId) return;
  const current = useProfileDevicesStore.getState();
  if (current.userId === userId && current.loaded) return;
  if (current.userId !== userId) useProfileDevicesStore.setState({ ...EMPTY, userId });

  const cached = await readCache(userId);
  const now = useProfileDevicesStore.getState();
  // Meanwhile the service may have answered, or another account may have signed in.
  if (now.userId !== userId || now.loaded) return;
  useProfileDevicesStore.setState({ devices: cached ?? [], loaded: cached !== null });
}

/** Shows the service's list, and caches it for the next start. */
export function seedProfileDevices(userId: string, devices: ProfileDevice[]): void {
  useProfileDevicesStore.setState({ userId, devices, loaded: true, refreshing: false });
  setItem(storageKey(userId), JSON.stringify(devices)).catch(() => {});
}

export function removeCachedProfileDevice(userId: string, deviceId: string): void {
  const current = useProfileDevicesStore.getState();
  if (current.userId !== userId) return;
  seedProfileDevices(
    userId,
    current.devices.filter((device) => device.id !== deviceId),
  );
}

export async function clearProfileDevices(userId: string | null | undefined): Promise<void> {
  if (!userId) return;
  if (useProfileDevicesStore.getState().userId === userId) useProfileDevicesStore.setState(EMPTY);
  await removeItem(storageKey(userId)).catch(() => {});
}

async function readCache(userId: string): Promise<ProfileDevice[] | null> {
  try {
    const cached: unknown = JSON.parse((await getItem(storageKey(userId))) ?? 'null');
    return listOf(readProfileDevice)(cached) ?? null;
  } catch {
    return null;
  }
}
