import { onNetworkReturn } from '@/platform/onNetworkReturn';
import { useAuthStore } from '@/service/sign-in/authStore';
import { reloadMachines } from '@/sync/account/reloadMachines';

interface Refreshable {
  refresh(): Promise<void>;
}

/**
 * Loads the machines and the data of each given part of the settings: at once, after each renewal of the tokens,
 * and when the device is online again. The returned function stops this.
 */
export function keepSettingsFresh(parts: readonly Refreshable[]): () => void {
  function refresh(): void {
    reloadMachines().catch(() => {});
    for (const part of parts) void part.refresh();
  }
  refresh();
  const stopWaiting = onNetworkReturn(refresh);
  const unsubscribe = useAuthStore.subscribe((now, before) => {
    const isRenewed = now.token !== before.token || now.refreshToken !== before.refreshToken;
    if (isRenewed && now.user?.id === before.user?.id) refresh();
  });
  return () => {
    stopWaiting();
    unsubscribe();
  };
}
