import { singleFlight } from '@/model/async/singleFlight';
import { getServerUrl } from '@/service/serverAddress';

/** The installers that the service offers. */
export interface NativeRelease {
  version: string;
  platforms?: { android?: { version?: string } | null };
}

let release: NativeRelease | null = null;

/** The service is asked until it has named a release once. */
export const fetchNativeRelease = singleFlight(async (): Promise<NativeRelease | null> => {
  if (release) return release;
  const response = await fetch(`${getServerUrl().replace(/\/+$/, '')}/download/stable`);
  if (!response.ok) throw new Error(`Native release check failed: ${response.status}`);
  const { version, platforms } = (await response.json()) as Partial<NativeRelease>;
  if (typeof version === 'string') release = { version, platforms };
  return release;
});

const parseVersion = (text: string): number[] | undefined =>
  /^v?(\d+(?:\.\d+){0,2})$/.exec(text.trim())?.[1]?.split('.').map(Number);

/** A missing part counts as 0, and a version with a suffix is never newer. */
export function isVersionNewer(candidate: string, current: string): boolean {
  const [offered, held] = [parseVersion(candidate), parseVersion(current)];
  if (!offered || !held) return false;
  const leads = [0, 1, 2].map((index) => (offered[index] ?? 0) - (held[index] ?? 0));
  return (leads.find((lead) => lead !== 0) ?? 0) > 0;
}

/** Only Android takes installers from the service. */
export function offersNewerInstaller(release: NativeRelease | null, installed: string): boolean {
  const android = release?.platforms?.android;
  return !!android && isVersionNewer(String(android.version ?? release.version), installed);
}
