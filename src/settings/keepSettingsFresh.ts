import { useAuthStore } from '@/service/sign-in/authStore';
import { reloadMachines } from '@/sync/account/reloadMachines';

interface Refreshable {
  refresh(): Promise<void>;
}

/**
 * Asks for the machines and for each part's own data, side by side: now, and with new tokens again.
 * Returns its end.
 */
export function keepSettingsFresh(parts: readonly Refreshable[]): () => void {
  function refresh(): void {
    reloadMachines().catch(() => {});
    for (const part of parts) void part.refresh();
  }
  refresh();
  return useAuthStore.subscribe((now, before) => {
    const isRenewed = now.token !== before.token || now.refreshToken !== before.refreshToken;
    if (isRenewed && now.user?.id === before.user?.id) refresh();
  });
}
