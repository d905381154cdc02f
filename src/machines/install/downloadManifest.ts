import { createStore } from 'zustand/vanilla';
import type { AppDownloadManifest } from '@/machines/install/appDownloads';
import { readable } from '@/model/screen/screenModel';
import { withDeadline } from '@/service/http/requestDeadline';

const MANIFEST_TIMEOUT_MS = 15_000;

interface DownloadManifestState {
  manifest: AppDownloadManifest | null;
  failed: boolean;
}

/** Loads the list of installers when the screen opens. Closing the screen cancels the request. */
export function createDownloadManifest(
  fetchManifest: (signal: AbortSignal) => Promise<AppDownloadManifest>,
) {
  const store = createStore<DownloadManifestState>()(() => ({ manifest: null, failed: false }));
  let request: AbortController | undefined;

  async function load(): Promise<void> {
    request?.abort();
    request = new AbortController();
    const { signal } = request;
    store.setState({ failed: false });
    try {
      store.setState({ manifest: await withDeadline(MANIFEST_TIMEOUT_MS, signal, fetchManifest) });
    } catch {
      if (!signal.aborted) store.setState({ failed: true });
    }
  }

  return { ...readable(store), load, start: load, stop: () => request?.abort() };
}
