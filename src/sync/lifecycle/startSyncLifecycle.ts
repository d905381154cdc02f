import { keepSiteData } from '@/platform/siteData';
import { useAuthStore } from '@/service/sign-in/authStore';
import { wipeIfAccountChanged, wipeSyncedData } from '@/sync/lifecycle/localData';
import { SyncLifecycle } from '@/sync/lifecycle/syncLifecycle';
import type { SyncAudience } from '@/sync/syncAudience';

const DEFERRED_CLEAR_MS = 2000;

/**
 * Runs `clearUnlessSignedIn` after a sign-out. The timer is not cleared when the sync stops, because the
 * sign-out itself closes the main screens, and so stops the sync.
 */
let deferredClear: ReturnType<typeof setTimeout> | undefined;

/** Runs a `SyncLifecycle` for the signed-in account, until the returned function is called. */
export function startSyncLifecycle(audience?: SyncAudience): () => void {
  let lifecycle: SyncLifecycle | null = null;

  function follow(): void {
    const { isAuthenticated, user } = useAuthStore.getState();
    const accountId = isAuthenticated ? user?.id : undefined;
    if (lifecycle && lifecycle.accountId === accountId) return;
    const ended = lifecycle;
    lifecycle = null;
    ended?.end();
    wipeIfAccountChanged();
    if (accountId) {
      clearTimeout(deferredClear);
      lifecycle = new SyncLifecycle(accountId, audience);
      keepSiteData().catch(() => {});
    } else if (ended) deferredClear = setTimeout(clearUnlessSignedIn, DEFERRED_CLEAR_MS);
  }

  const unsubscribe = useAuthStore.subscribe(follow);
  follow();
  return () => {
    unsubscribe();
    lifecycle?.end();
  };
}

/** Deletes the data a second time, because a request that was still running may have stored new data. */
function clearUnlessSignedIn(): void {
  if (useAuthStore.getState().isAuthenticated) return;
  console.log('[useSync] confirmed unauthenticated, clearing local data');
  wipeSyncedData();
}
