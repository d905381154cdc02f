import type { TFunction } from 'i18next';
import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import type { Os } from '@/platform/os';
import type { UpdatesState } from '@/platform/updates/types';
import type { AppUpdaterState } from './appUpdater';
import {
  getNativeReleaseVersionForPlatform,
  isVersionNewer,
  type NativeRelease,
} from './nativeRelease';
import { formatPlainVersion, getOtaUpdateVersionLabel } from './versionLabels';

type AppUpdateStatus = AppUpdaterState['manualStatus'] | 'unsupported' | 'available';

type Compatibility = Pick<RelayConnectivitySnapshot, 'phase' | 'reason' | 'closeReason'> | null;

export interface AppUpdateInputs extends AppUpdaterState {
  os: Os;
  installedVersion: string;
  currentVersionLabel: string;
  /** Whether this build can download updates over the air (without a new installer). */
  supported: boolean;
  updatesState: UpdatesState;
  release: NativeRelease | null;
  compatibility: Compatibility;
}

export interface AppUpdateState {
  status: AppUpdateStatus;
  /**
   * Whether a dot points to the update. An update over the air needs none, unless the service refuses the
   * installed version.
   */
  hasUpdateBadge: boolean;
  /** Whether a button leads to a newer version: a download, the store or, on the desktop, a reload. */
  offersInstaller: boolean;
  rowValueLabel: string;
  message: string;
}

/** Whether the service refuses this version of the app. */
export const isCompatibilityBlocked = (snapshot: Compatibility): boolean =>
  snapshot?.phase === 'blocked' && snapshot.reason === 'version_unsupported';

/**
 * Whether the service has reported that the app needs a new installer. An update over the air would not be
 * enough.
 */
const isNativeBuildUpgradeRequired = (snapshot: Compatibility): boolean =>
  isCompatibilityBlocked(snapshot) && /app_build_too_old/i.test(snapshot?.closeReason ?? '');

function resolveAppUpdateStatus(inputs: AppUpdateInputs): AppUpdateStatus {
  const { updatesState: live, manualStatus } = inputs;
  if (!inputs.supported) return 'unsupported';
  if (live.pending || manualStatus === 'downloaded') return 'downloaded';
  if (live.downloading || manualStatus === 'downloading') return 'downloading';
  if (live.checking || manualStatus === 'checking') return 'checking';
  // Checked before "available", because an update whose download has failed is still reported as available.
  if (live.failed || manualStatus === 'error') return 'error';
  return live.available ? 'available' : manualStatus;
}

export function resolveAppUpdateState(inputs: AppUpdateInputs, t: TFunction): AppUpdateState {
  const { os, release, compatibility } = inputs;
  const status = resolveAppUpdateStatus(inputs);
  const blocked = isCompatibilityBlocked(compatibility);
  const hasNothingToLoad =
    status === 'unsupported' ||
    status === 'not-available' ||
    // This updater has not checked, but another one has found nothing.
    (status === 'idle' && inputs.updatesState.checked);
  const required = isNativeBuildUpgradeRequired(compatibility) || (blocked && hasNothingToLoad);
  const offered = getNativeReleaseVersionForPlatform(release, os);
  const available =
    !!offered && !!release?.platforms?.android && isVersionNewer(offered, inputs.installedVersion);

  function rowValueLabel(): string {
    if (required || (blocked && status === 'error')) return t('app_update_required');
    if (blocked && status !== 'downloaded') return t('app_update_preparing');
    if (available && !blocked) return t('app_update_available');
    return status === 'downloaded' ? t('app_update_restart_required') : inputs.currentVersionLabel;
  }

  function message(): string {
    const version = available ? formatPlainVersion(offered) : t('app_update_latest_version');
    if (required) return t('app_update_message_native_required', { version });
    if (available) return t('app_update_message_native_available_android', { version });
    if (!blocked || status === 'error') return overTheAirMessage(status, inputs, t);
    return status === 'downloaded'
      ? t('app_update_message_compatibility_ready')
      : t('app_update_message_compatibility_preparing');
  }

  return {
    status,
    hasUpdateBadge: available || blocked,
    offersInstaller: available || required,
    rowValueLabel: rowValueLabel(),
    message: message(),
  };
}

function overTheAirMessage(status: AppUpdateStatus, inputs: AppUpdateInputs, t: TFunction): string {
  const { updatesState: live, currentVersionLabel: version } = inputs;
  switch (status) {
    case 'unsupported':
      return t('app_update_message_unsupported', { version });
    case 'idle':
      return t('app_update_message_idle', { version });
    case 'checking':
      return t('app_update_message_checking');
    case 'available': {
      const label =
        getOtaUpdateVersionLabel(live.downloadedManifest) ??
        getOtaUpdateVersionLabel(live.availableManifest) ??
        inputs.foundLabel;
      return t('app_update_message_ota_available', { version: label ?? '' });
    }
    case 'downloading': {
      const percent = live.downloading ? Math.round((live.progress ?? 0) * 100) : 0;
      return t('app_update_message_downloading', { percent });
    }
    case 'downloaded':
      return t('app_update_message_downloaded');
    case 'not-available':
      return inputs.releaseCheckFailed && !inputs.release
        ? t('app_update_message_native_check_failed')
        : t('app_update_message_latest', { version });
    case 'error':
      return t('app_update_message_error');
  }
}
