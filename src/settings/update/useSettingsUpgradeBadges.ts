import { useEffect } from 'react';
import { fetchLatestCliVersion, useLatestCliVersion } from '@/machines/cliVersion';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { hasMachineCliUpgradeBadge } from './upgradeBadges';
import { useAppUpdateState } from './useAppUpdateState';

/** The dots on the settings tab, on its machines row and on its version row. */
export interface SettingsUpgradeBadges {
  any: boolean;
  machines: boolean;
  ota: boolean;
}

/** `ota` is whether the app itself has an update badge (`hasUpdateBadge`). */
export function useSettingsUpgradeBadges(ota: boolean): SettingsUpgradeBadges {
  const latest = useLatestCliVersion((state) => state.version);
  const hasMachines = useMachinesStore((state) => state.machines.length > 0);
  const machines = useMachinesStore((state) => hasMachineCliUpgradeBadge(state.machines, latest));

  useEffect(() => {
    // Without an answer, only machines that are too old for the app get a dot.
    if (hasMachines) fetchLatestCliVersion().catch(() => {});
  }, [hasMachines]);

  return { any: ota || machines, machines, ota };
}

/** Whether the app, or the program on one of the machines, can or must be upgraded. */
export function useUpgradeIsDue(): boolean {
  return useSettingsUpgradeBadges(useAppUpdateState().hasUpdateBadge).any;
}
