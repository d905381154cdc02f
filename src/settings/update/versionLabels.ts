import { appInfo } from '@/platform/appInfo';
import type { UpdateManifest } from '@/platform/updates/types';
import { DELIVERY_VERSION, OTA_VERSION_SUFFIX } from '@/service/settings';

const bare = (version: string) => version.trim().replace(/^v/, '');

export function formatPlainVersion(version: string): string {
  if (!version.trim()) return '—';
  return bare(version).startsWith('v') ? bare(version) : `v${bare(version)}`;
}

/** A number takes the place of the third part; anything else is added behind. */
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

/** An update over the air leaves the installed package as it is, so this names the code that runs. */
export const getNativeAppVersionLabel = (): string =>
  formatAppVersionLabel({
    shellVersion: appInfo.configuredVersion,
    otaVersionSuffix: OTA_VERSION_SUFFIX,
    deliveryVersion: DELIVERY_VERSION,
  });

/** Null for an update that would bear the name of the installed package. */
export function getOtaUpdateVersionLabel(manifest: UpdateManifest | undefined): string | null {
  if (!manifest?.deliveryVersion && !manifest?.otaVersionSuffix) return null;
  const shellVersion = manifest.shellVersion ?? appInfo.configuredVersion;
  return formatAppVersionLabel({ ...manifest, shellVersion });
}
