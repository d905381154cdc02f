import { appInfo } from '@/platform/appInfo';
import type { UpdateManifest } from '@/platform/updates/types';
import { DELIVERY_VERSION, OTA_VERSION_SUFFIX } from '@/service/settings';

const bare = (version: string) => version.trim().replace(/^v/, '');

export function formatPlainVersion(version: string): string {
  if (!version.trim()) return '—';
  return bare(version).startsWith('v') ? bare(version) : `v${bare(version)}`;
}

/**
 * If the suffix is a number, it replaces the third part of the version. Any other suffix is added at the
 * end.
 */
function applyOtaPatchVersion(shell: string, suffix: string): string {
  if (/^\d+$/.test(suffix) && /^\d+\.\d+\.\d+$/.test(shell)) return shell.replace(/\d+$/, suffix);
  return shell.endsWith(`-${suffix}`) ? shell : `${shell}-${suffix}`;
}

export function formatAppVersionLabel(version: UpdateManifest): string {
  const { shellVersion = '', otaVersionSuffix = '', deliveryVersion = '' } = version;
  if (deliveryVersion.trim()) return formatPlainVersion(deliveryVersion);
  const [shell, suffix] = [formatPlainVersion(shellVersion), otaVersionSuffix.trim()];
  if (!suffix || !shellVersion.trim()) return shell;
  return `${shell} / OTA ${formatPlainVersion(applyOtaPatchVersion(bare(shellVersion), suffix))}`;
}

/**
 * The version of the running code, which may be newer than the installed package after an update over the
 * air.
 */
export const getNativeAppVersionLabel = (): string =>
  formatAppVersionLabel({
    shellVersion: appInfo.configuredVersion,
    otaVersionSuffix: OTA_VERSION_SUFFIX,
    deliveryVersion: DELIVERY_VERSION,
  });

/** Null for an update without its own version, because its label would be that of the installed package. */
export function getOtaUpdateVersionLabel(manifest: UpdateManifest | undefined): string | null {
  if (!manifest?.deliveryVersion && !manifest?.otaVersionSuffix) return null;
  const shellVersion = manifest.shellVersion ?? appInfo.configuredVersion;
  return formatAppVersionLabel({ ...manifest, shellVersion });
}
