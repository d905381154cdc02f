import { hydrateLaunchStorage } from '@/projects/launch/launchMemory';
import { hydrateProjectPrefs } from '@/projects/projectPrefs';
import { useAuthStore } from '@/service/sign-in/authStore';
import { hydrateInstallationId } from '@/service/sign-in/installation';
import { validateStoredSession } from '@/service/sign-in/storedSession';
import { hydrateMobileRootTabPreference } from '@/shell/tabs/rootTabPreference';
import { hydrateProfileDevices } from '@/storage/documents/profileDevices';
import { UNSENT_WRITING } from '@/storage/documents/unsentWriting';
import { finishWipe } from '@/sync/lifecycle/localData';

async function restoreSignIn(): Promise<void> {
  const [installation] = await Promise.allSettled([
    hydrateInstallationId(),
    useAuthStore.getState().loadFromStorage(),
  ]);
  void finishWipe();
  await hydrateProfileDevices(useAuthStore.getState().user?.id);
  validateStoredSession().catch(() => {});
  if (installation.status === 'rejected') throw installation.reason;
}

/**
 * Loads what the first screens need. A step that fails costs only its own data; the others are
 * awaited all the same, because a cache that is written before it was read loses what it held.
 */
export async function runStartUp(): Promise<void> {
  const results = await Promise.allSettled([
    restoreSignIn(),
    hydrateLaunchStorage(),
    ...UNSENT_WRITING.map(({ hydrate }) => hydrate()),
    hydrateProjectPrefs(),
    hydrateMobileRootTabPreference(),
  ]);
  const failed = results.find((result) => result.status === 'rejected');
  if (failed) console.warn('App startup hydration failed', failed.reason);
}
