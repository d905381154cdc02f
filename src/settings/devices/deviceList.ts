/*
 * Holds the state of the device list on a settings screen and carries out its actions, while the
 * devices live in a store shared with the rest of the app.
 */
import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { type Outage, outageOf } from '@/service/http/outage';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  removeCachedProfileDevice,
  useProfileDevicesStore,
} from '@/storage/documents/profileDevices';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';
import { refreshProfileDevices } from '@/sync/account/refreshProfileDevices';

export interface DeviceListState {
  open: boolean;
  failed: boolean;
  revoking: readonly string[];
}

export type DeviceList = ReturnType<typeof createDeviceList>;

/**
 * The actions and the state of the list of signed-in devices. The devices themselves are in
 * `useProfileDevicesStore`.
 */
export function createDeviceList(
  userId: string,
  tell: (failure: Outage | 'device_revoke_failed') => void,
) {
  const store = createStore<DeviceListState>()(() => ({
    open: false,
    failed: false,
    revoking: [],
  }));
  const { getState, setState } = store;
  // Asked when a request has failed, because the person may have signed out or changed the account
  // meanwhile.
  const isSignedIn = () => useAuthStore.getState().user?.id === userId;

  async function refresh(): Promise<void> {
    setState({ failed: false });
    // A failure becomes state, so the promise does not reject and `toggle` can ignore it.
    await refreshProfileDevices(userId).catch(() => setState({ failed: true }));
  }

  return {
    ...readable(store),
    refresh,

    toggle(): void {
      const open = !getState().open;
      setState({ open });
      const stored = useProfileDevicesStore.getState();
      // Unfolding loads only if this user's devices are neither loaded nor already on their way.
      if (open && !(stored.userId === userId && (stored.loaded || stored.refreshing)))
        void refresh();
    },

    async revoke(deviceId: string): Promise<void> {
      // A second press during the request is ignored.
      if (getState().revoking.includes(deviceId)) return;
      setState({ revoking: [...getState().revoking, deviceId] });
      try {
        await profileAccountClient.revokeDevice(deviceId);
        // Reached only if the request succeeded, so a device that was not signed out stays in the
        // list.
        removeCachedProfileDevice(userId, deviceId);
      } catch (error) {
        if (isSignedIn()) tell(outageOf(error) ?? 'device_revoke_failed');
      } finally {
        // The state is read again, because other revocations may have started or ended during the
        // request.
        setState({ revoking: getState().revoking.filter((id) => id !== deviceId) });
      }
    },
  };
}
