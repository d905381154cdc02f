import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { appInfo } from '@/platform/appInfo';
import { os } from '@/platform/os';
import { updates } from '@/platform/updates';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { useModel, useModelState } from '@/ui/useModel';
import { createAppUpdater } from './appUpdater';
import { isCompatibilityBlocked, resolveAppUpdateState } from './appUpdateState';
import { useNativeRelease } from './nativeRelease';
import { getNativeAppVersionLabel } from './versionLabels';

/**
 * Returns the state of the app's updates. A few seconds after the component was mounted, the automatic
 * check starts.
 */
export function useAppUpdateState() {
  const { t } = useTranslation();
  const [own, { check, checkAfterRefusal, restart }] = useModel(
    () => createAppUpdater(updates),
    [],
  );
  const compatibility = useRelayConnectivitySnapshot();
  const isRefused = isCompatibilityBlocked(compatibility);
  useEffect(() => {
    if (isRefused) checkAfterRefusal();
  }, [isRefused, checkAfterRefusal]);

  const inputs = {
    ...own,
    os,
    installedVersion: appInfo.version,
    currentVersionLabel: getNativeAppVersionLabel(),
    supported: updates.enabled,
    updatesState: useModelState(updates),
    release: useNativeRelease((state) => state.release),
    compatibility,
  };
  return { ...resolveAppUpdateState(inputs, t), check, restart };
}
