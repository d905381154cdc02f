import { useAppUpdateState } from './useAppUpdateState';
import { useSettingsUpgradeBadges } from './useSettingsUpgradeBadges';

/** Whether the app, or the program on one of the machines, can or must be upgraded. */
export function useUpgradeIsDue(): boolean {
  return useSettingsUpgradeBadges(useAppUpdateState().hasUpdateBadge).any;
}
