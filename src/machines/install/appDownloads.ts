/*
 * Turns the server's download document into a manifest of installers, and builds the addresses
 * from which apps are fetched. `fetchAppDownloads` passes the answer to `parseAppDownloads`, which
 * reads each platform separately, so one bad entry does not cost the others. Only a document
 * without a record of platforms is an error as a whole.
 */
import { matching, nonEmptyText, oneOf, text } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';
import { publicAddress } from '@/service/http/serverAddress';
import { APP_STORE_URL } from '@/service/settings';

/**
 * Also the default order for a visitor whose platform is not recognised.
 */
const PLATFORMS = ['ios', 'android', 'macos', 'windows'] as const;

export type AppPlatform = (typeof PLATFORMS)[number];

export interface AppDownloadEntry {
  version: string;
  /** Bytes. */
  size: number;
  arch?: string;
  minimumSystem?: string;
  status?: 'preview' | 'stable';
  notes?: string;
}

/** A platform with a missing or invalid entry is left out. */
export type AppDownloadManifest = Partial<Record<Exclude<AppPlatform, 'ios'>, AppDownloadEntry>>;

/**
 * Must start with three numbers, so "1.2.3-rc.1" passes and "v1.2.3" does not.
 */
const readVersion = matching(/^\d+\.\d+\.\d+[\w.+-]*$/);
const readDigest = matching(/^[\da-f]{64}$/i);
const readArch = oneOf('arm64', 'x64', 'universal');
const readStatus = oneOf('preview', 'stable');
/**
 * Matches only at the start of a relative address: "v1.2.3-rc.1/app.apk" gives "1.2.3-rc.1", and
 * "app.apk" gives nothing.
 */
const VERSION_IN_URL = /^v(\d+\.\d+\.\d+(?:-[\w.-]+)?)\//;

function readEntry(
  entry: Record<string, unknown>,
  statedVersion: unknown,
): AppDownloadEntry | undefined {
  const { size } = entry;
  const version = readVersion(statedVersion);
  // A size given as text, zero, a negative number or NaN makes the entry invalid.
  const hasSize = typeof size === 'number' && Number.isFinite(size) && size > 0;
  // The address has to be present but is not returned, because downloads go through the addresses
  // built by `getAppDownloadUrl`.
  if (!version || !hasSize || !nonEmptyText(entry.url)) return undefined;
  return {
    version,
    size,
    arch: text(entry.arch)?.slice(0, 30),
    minimumSystem: text(entry.minimumSystem)?.slice(0, 120),
    status: readStatus(entry.status),
    notes: text(entry.notes)?.slice(0, 1200),
  };
}

function readAndroidEntry(entry: unknown, releaseVersion: unknown) {
  if (!isRecord(entry)) return undefined;
  const inUrl = VERSION_IN_URL.exec(text(entry.url) ?? '')?.[1];
  // Falls back only if a version is null or undefined. One that is stated but malformed is not
  // replaced, and the entry is dropped.
  return readEntry(entry, entry.version ?? inUrl ?? releaseVersion);
}

/** Unlike the entry for Android, one for a desktop is valid only with architecture, status and checksum. */
function readDesktopEntry(entry: unknown) {
  if (!isRecord(entry)) return undefined;
  // The checksum is required here but not passed on in the result.
  const isWhole = readArch(entry.arch) && readStatus(entry.status) && readDigest(entry.sha256);
  return isWhole ? readEntry(entry, entry.version) : undefined;
}

export function parseAppDownloads(document: unknown): AppDownloadManifest {
  if (!isRecord(document) || !isRecord(document.platforms)) {
    throw new Error('Invalid download information');
  }
  const android = readAndroidEntry(document.platforms.android, document.version);
  const macos = readDesktopEntry(document.platforms.macos);
  const windows = readDesktopEntry(document.platforms.windows);
  // A platform without a valid entry gets no key at all, rather than a key with the value
  // undefined.
  return { ...(android && { android }), ...(macos && { macos }), ...(windows && { windows }) };
}

export async function fetchAppDownloads(signal: AbortSignal): Promise<AppDownloadManifest> {
  const response = await fetch(publicAddress('/download/stable'), { signal, cache: 'no-store' });
  // `fetch` resolves for an HTTP error status too, so this turns one into a failure before the
  // body is read.
  if (!response.ok) throw new Error('Downloads unavailable');
  return parseAppDownloads(await response.json());
}

export const getMobileAppDownloadUrl = (platform: string): string =>
  platform === 'ios' ? APP_STORE_URL : publicAddress('/download/android');

export const getAppDownloadUrl = (platform: AppPlatform): string =>
  platform === 'ios' || platform === 'android'
    ? getMobileAppDownloadUrl(platform)
    : publicAddress(`/download/${platform}`);

/** The user agent of an iPhone also contains "like Mac OS X", so iOS is checked before macOS. */
const USER_AGENT_PATTERNS: [AppPlatform, RegExp][] = [
  ['android', /Android/i],
  ['ios', /iPhone|iPad|iPod/i],
  ['windows', /Windows/i],
  ['macos', /Macintosh|Mac OS X/i],
];

/** The platforms in the order in which they are shown. The visitor's own platform comes first. */
export function getPreferredDownloadOrder(userAgent: string): AppPlatform[] {
  // The first matching pattern wins. For "Macintosh" the order becomes macos, ios, android,
  // windows: the own platform moves to the front and the others keep their order.
  const own = USER_AGENT_PATTERNS.find(([, pattern]) => pattern.test(userAgent))?.[0];
  return own ? [own, ...PLATFORMS.filter((platform) => platform !== own)] : [...PLATFORMS];
}
