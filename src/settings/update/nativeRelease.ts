import { create } from 'zustand';
import { singleFlight } from '@/model/async/singleFlight';
import * as read from '@/model/read/fields';
import type { Os } from '@/platform/os';
import { withDeadline } from '@/service/http/requestDeadline';
import { publicAddress } from '@/service/http/serverAddress';

/** The installers that the service offers. */
export interface NativeRelease {
  version: string;
  platforms?: { android?: { version?: string } };
}

const LOOKUP_TIMEOUT_MS = 15_000;

const readRelease = read.record<NativeRelease>({
  version: read.needed(read.text),
  platforms: read.record<NonNullable<NativeRelease['platforms']>>({
    android: read.record<{ version?: string }>({ version: read.text }),
  }),
});

/**
 * The last answer of the service. The version row and the tab bars share it, so that they show the same.
 */
export const useNativeRelease = create<{ release: NativeRelease | null }>(() => ({
  release: null,
}));

const askService = singleFlight(async (): Promise<NativeRelease | null> => {
  const document = await withDeadline(LOOKUP_TIMEOUT_MS, null, async (signal) => {
    const response = await fetch(publicAddress('/download/stable'), { signal });
    if (!response.ok) throw new Error(`Native release check failed: ${response.status}`);
    return response.json();
  });
  const release = readRelease(document) ?? null;
  useNativeRelease.setState({ release });
  return release;
});

/** Returns the last answer of the service. Asks the service if there is no answer yet, or with `force`. */
export async function fetchNativeRelease(force = false): Promise<NativeRelease | null> {
  const { release } = useNativeRelease.getState();
  return release && !force ? release : askService();
}

/** Null except on Android, the only system with installers from the service. */
export const getNativeReleaseVersionForPlatform = (release: NativeRelease | null, platform: Os) =>
  release && platform === 'android'
    ? (release.platforms?.android?.version ?? release.version)
    : null;

const parseVersion = (text: string): number[] | undefined =>
  /^v?(\d+(?:\.\d+){0,2})$/.exec(text.trim())?.[1]?.split('.').map(Number);

/** A missing part counts as 0, and a version with a suffix is never newer. */
export function isVersionNewer(candidate: string, current: string): boolean {
  const [offered, installed] = [parseVersion(candidate), parseVersion(current)];
  if (!offered || !installed) return false;
  const leads = [0, 1, 2].map((index) => (offered[index] ?? 0) - (installed[index] ?? 0));
  return (leads.find((lead) => lead !== 0) ?? 0) > 0;
}
