import type { ProfileDevice } from '@/model/account/profileDevice';
import { singleFlight } from '@/model/async/singleFlight';
import { seedProfileDevices, useProfileDevicesStore } from '@/storage/documents/profileDevices';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';

const refresh = singleFlight(async (userId: string): Promise<ProfileDevice[]> => {
  const store = useProfileDevicesStore;
  const isCurrent = () => store.getState().userId === userId;
  if (isCurrent()) store.setState({ refreshing: true });
  else store.setState({ userId, devices: [], loaded: false, refreshing: true });
  try {
    const devices = await profileAccountClient.listDevices();
    // If another account has signed in, or nobody is signed in, a late answer must not be shown.
    if (isCurrent()) seedProfileDevices(userId, devices);
    return devices;
  } finally {
    if (isCurrent()) store.setState({ refreshing: false });
  }
}, String);

/** Fetches the account's devices from the service. Several calls for one account share a request. */
export async function refreshProfileDevices(
  userId: string | null | undefined,
): Promise<ProfileDevice[]> {
  return userId ? refresh(userId) : [];
}
