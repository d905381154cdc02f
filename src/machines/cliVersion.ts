import { singleFlight } from '@/model/async/singleFlight';
import { CLI_REGISTRY_URL } from '@/service/settings';

/** The oldest program on a machine that the app works with. */
export const MIN_RELAY_UPLOAD_CLI_VERSION = '0.2.75';

const PARTS = ['major', 'minor', 'patch'] as const;

const parseSemver = (text: string): number[] | undefined =>
  /^v?(\d+)\.(\d+)\.(\d+)(?:[-+].*)?$/.exec(text.trim())?.slice(1).map(Number);

/** How far `latest` is ahead of `current`; "none" also when either cannot be read. */
export function compareVersions(current: string, latest: string): (typeof PARTS)[number] | 'none' {
  const [held, offered] = [parseSemver(current), parseSemver(latest)];
  if (!held || !offered) return 'none';
  for (const [index, part] of PARTS.entries()) {
    const lead = (offered[index] ?? 0) - (held[index] ?? 0);
    if (lead !== 0) return lead > 0 ? part : 'none';
  }
  return 'none';
}

/** A machine that names no version is not blocked; one whose version cannot be read is. */
export function isMachineCliVersionBlocked(version: string | null | undefined): boolean {
  if (!version?.trim()) return false;
  return !parseSemver(version) || compareVersions(version, MIN_RELAY_UPLOAD_CLI_VERSION) !== 'none';
}

let latestVersion: string | undefined;

/** The newest published version. The registry is asked until it has answered once. */
export const fetchLatestCliVersion = singleFlight(async (): Promise<string> => {
  if (latestVersion) return latestVersion;
  const response = await fetch(`${CLI_REGISTRY_URL}/vantorel/latest`);
  const { version } = (await response.json()) as { version?: unknown };
  if (typeof version !== 'string') throw new Error('The registry names no version');
  latestVersion = version;
  return version;
});
