import { create } from 'zustand';
import { orNoAnswer } from '@/model/failure/noAnswer';
import { nonEmptyText, recordOrEmpty } from '@/model/read/fields';
import { getDesktopFacet } from '@/platform/desktopHost/bridge';
import { withDeadline } from '@/service/http/requestDeadline';
import { CLI_REGISTRY_URL } from '@/service/settings';

/** The oldest version of the daemon that the app supports. */
export const MIN_RELAY_UPLOAD_CLI_VERSION = '0.2.75';

export const CLI_UPGRADE_COMMAND = 'vantorel upgrade';

const LOOKUP_TIMEOUT_MS = 15_000;

const PARTS = ['major', 'minor', 'patch'] as const;

export type VersionChange = (typeof PARTS)[number];

const parseSemver = (text: string): number[] | undefined =>
  /^v?(\d+)\.(\d+)\.(\d+)(?:[-+].*)?$/.exec(text.trim())?.slice(1).map(Number);

/**
 * Returns the first part in which the two versions differ. Returns "none" if `latest` is not newer, or if a
 * version can't be read.
 */
export function compareVersions(current: string, latest: string): VersionChange | 'none' {
  const [installed, offered] = [parseSemver(current), parseSemver(latest)];
  if (!installed || !offered) return 'none';
  for (const [index, part] of PARTS.entries()) {
    const lead = (offered[index] ?? 0) - (installed[index] ?? 0);
    if (lead !== 0) return lead > 0 ? part : 'none';
  }
  return 'none';
}

/**
 * Whether the daemon is too old for the app. An unreadable version counts as too old, but a missing one
 * doesn't.
 */
export function isMachineCliVersionBlocked(version: string | null | undefined): boolean {
  if (!version?.trim()) return false;
  return !parseSemver(version) || compareVersions(version, MIN_RELAY_UPLOAD_CLI_VERSION) !== 'none';
}

/** The result of the last successful lookup. */
export const useLatestCliVersion = create<{ version: string | null }>(() => ({ version: null }));

let lookup: Promise<string> | undefined;

/** Returns the newest published version. It is looked up once, and again only with `force`. */
export function fetchLatestCliVersion({ force = false } = {}): Promise<string> {
  const { version } = useLatestCliVersion.getState();
  if (version && !force) return Promise.resolve(version);
  if (lookup && !force) return lookup;
  const isHosted = getDesktopFacet('app', ['getLatestCliVersion']) !== null;
  const found = isHosted ? fetchDesktopCliVersion() : fetchPublishedCliVersion(force).then(keep);
  const started = found.finally(() => {
    if (lookup === started) lookup = undefined;
  });
  lookup = started;
  return started;
}

function keep(version: string): string {
  useLatestCliVersion.setState({ version });
  return version;
}

const HOST_VERSION = /^\d+\.\d+\.\d+(?:-[a-z\d.-]+)?(?:\+[a-z\d.-]+)?$/i;

/** The newest version, as the desktop's native shell reports it. */
export async function fetchDesktopCliVersion(): Promise<string> {
  const facet = getDesktopFacet('app', ['getLatestCliVersion']);
  if (!facet) throw new Error('Desktop CLI release bridge is unavailable');
  const answer = await facet.getLatestCliVersion();
  if (answer?.ok !== true || !answer.value) throw new Error('Desktop CLI release lookup failed');
  const { version } = answer.value;
  if (typeof version !== 'string' || version.length > 128 || !HOST_VERSION.test(version)) {
    throw new Error('Desktop CLI release response is invalid');
  }
  return keep(version);
}

/** The newest version in the package registry. */
export const fetchPublishedCliVersion = (force: boolean): Promise<string> =>
  withDeadline(LOOKUP_TIMEOUT_MS, null, async (signal) => {
    const request: RequestInit = { signal, ...(force && { cache: 'no-store' }) };
    const response = await orNoAnswer(fetch(`${CLI_REGISTRY_URL}/vantorel/latest`, request));
    if (!response.ok) throw new Error(`CLI release lookup failed: ${response.status}`);
    const { version } = readRelease(await orNoAnswer(response.json()));
    if (!version) throw new Error('The registry names no version');
    return version;
  });

const readRelease = recordOrEmpty<{ version?: string }>({ version: nonEmptyText });
