/*
 * Keeps the state of an account's device list and the two operations on it: loading the list and
 * signing out a device. Loads may overlap, and then just the newest writes its outcome; sign-outs
 * don't overlap, because revokingId acts as a lock. Failures end up in the state as keys for texts
 * and leave the devices unchanged.
 */
import { createStore } from 'zustand/vanilla';
import type { ProfileDevice } from '@/model/account/profileDevice';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { type Outage, outageOf } from '@/service/http/outage';

export interface DevicesClient {
  listDevices(): Promise<ProfileDevice[]>;
  revokeDevice(id: string): Promise<void>;
}

export interface SignedInDevicesState {
  devices: ProfileDevice[];
  loading: boolean;
  revokingId: string | null;
  error: 'account_security_load_failed' | 'device_revoke_failed' | Outage | null;
  notice: 'device_revoked' | null;
}

/** The devices of the account. Any device except this one can be signed out. */
export function createSignedInDevices(
  client: DevicesClient,
  confirmRevoke: (device: ProfileDevice) => Promise<boolean>,
) {
  const store = createStore<SignedInDevicesState>()(() => ({
    devices: [],
    loading: false,
    revokingId: null,
    error: null,
    notice: null,
  }));
  const { getState, setState } = store;
  // Shared by load and stop: beginning a load outdates the one before it, and stop cancels the one
  // under way.
  const loads = currentOnly();

  async function load(): Promise<void> {
    const isCurrent = loads.begin();
    setState({ loading: true, error: null });
    // Both results are turned into a piece of state. The failed one has no devices, so merging it
    // keeps the old list.
    const outcome = await client.listDevices().then(
      (devices) => ({ devices }),
      () => ({ error: 'account_security_load_failed' as const }),
    );
    if (isCurrent()) setState({ ...outcome, loading: false });
  }

  return {
    ...readable(store),
    start: load,
    stop: loads.cancel,
    load,

    async revoke(device: ProfileDevice): Promise<void> {
      const { id, current } = device;
      // Checked before the question, so that none opens for this device or during another
      // sign-out.
      if (current || getState().revokingId) return;
      // Another sign-out may have begun while the question was open.
      if (!(await confirmRevoke(device)) || getState().revokingId) return;
      setState({ revokingId: id, error: null, notice: null });
      try {
        await client.revokeDevice(id);
        // Read after the request, not before, since a load may have replaced the list meanwhile.
        const devices = getState().devices.filter((other) => other.id !== id);
        setState({ devices, notice: 'device_revoked' });
      } catch (error) {
        // An outage has its own text; other failures get the general one.
        setState({ error: outageOf(error) ?? 'device_revoke_failed' });
      } finally {
        // Releases the lock after success and failure alike.
        setState({ revokingId: null });
      }
    },
  };
}
