import { clearInitialURL } from 'expo-linking';
import {
  addUpdatesStateChangeListener,
  checkForUpdateAsync,
  fetchUpdateAsync,
  isEnabled,
  latestContext,
  type Manifest,
  reloadAsync,
  type UpdatesNativeStateMachineContext,
} from 'expo-updates';
import { createStore } from 'zustand/vanilla';
import { text } from '@/model/read/fields';
import { readable } from '@/model/screen/screenModel';
import type { UpdateManifest, Updates, UpdatesState } from './types';

/** Reads the versions from an update's manifest, which contains the build configuration of the update. */
function readManifest(manifest: Manifest | undefined): UpdateManifest | undefined {
  const config = manifest && 'extra' in manifest ? manifest.extra?.expoClient : undefined;
  if (!config) return undefined;
  return {
    shellVersion: text(config.version),
    deliveryVersion: text(config.extra?.deliveryVersion),
    otaVersionSuffix: text(config.extra?.otaVersionSuffix),
  };
}

const stateOf = (context: UpdatesNativeStateMachineContext): UpdatesState => ({
  checking: context.isChecking,
  available: context.isUpdateAvailable,
  downloading: context.isDownloading,
  progress: context.downloadProgress,
  pending: context.isUpdatePending,
  failed: Boolean(context.checkError ?? context.downloadError),
  checked: Boolean(context.lastCheckForUpdateTime),
  availableManifest: readManifest(context.latestManifest),
  downloadedManifest: readManifest(context.downloadedManifest),
});

const store = createStore(() => stateOf(latestContext));
addUpdatesStateChangeListener(({ context }) => store.setState(stateOf(context)));

export const updates: Updates = {
  enabled: isEnabled,
  ...readable(store),
  async check() {
    const { isAvailable, isRollBackToEmbedded, manifest } = await checkForUpdateAsync();
    return { found: isAvailable || isRollBackToEmbedded, manifest: readManifest(manifest) };
  },
  async fetch() {
    const { isNew, isRollBackToEmbedded, manifest } = await fetchUpdateAsync();
    return { found: isNew || isRollBackToEmbedded, manifest: readManifest(manifest) };
  },
  reload() {
    // Without this, an iPhone would open the latest link once more after the restart. On Android,
    // `plugins/withCurrentLink.js` prevents this.
    clearInitialURL();
    return reloadAsync();
  },
};
