import { useEffect } from 'react';
import { create } from 'zustand';
import { fetchLatestCliVersion, useLatestCliVersion } from '@/machines/cliVersion';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { appInfo } from '@/platform/appInfo';
import { os } from '@/platform/os';
import {
  fetchNativeRelease,
  type NativeRelease,
  offersNewerInstaller,
} from '@/settings/nativeRelease';
import { hasMachineCliUpgradeBadge, isCompatibilityBlocked } from '@/settings/upgradeBadges';
import { useRelayConnectivitySnapshot } from '@/sync/relay/useRelayConnectivitySnapshot';

/** The start has more urgent things to ask the service. */
const RELEASE_CHECK_DELAY_MS = 3500;

/** Shared, so that the dot stays when one screen's tab bar takes over from another's. */
const useLatest = create<{ release: NativeRelease | null }>(() => ({ release: null }));

const keepWhatIsKnown = () => {};

/** Whether the app, or the program on one of the machines, can or must be upgraded. */
export function useUpgradeIsDue(): boolean {
  const { release } = useLatest();
  const cliVersion = useLatestCliVersion((state) => state.version);
  const machines = useMachinesStore((state) => state.machines);
  const isRefused = isCompatibilityBlocked(useRelayConnectivitySnapshot());
  const hasMachines = machines.length > 0;

  useEffect(() => {
    if (hasMachines) fetchLatestCliVersion().catch(keepWhatIsKnown);
  }, [hasMachines]);

  useEffect(() => {
    if (os !== 'android') return;
    const check = () =>
      fetchNativeRelease().then((release) => useLatest.setState({ release }), keepWhatIsKnown);
    const timer = setTimeout(check, RELEASE_CHECK_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);

  return (
    isRefused ||
    offersNewerInstaller(release, appInfo.version) ||
    hasMachineCliUpgradeBadge(machines, cliVersion)
  );
}
