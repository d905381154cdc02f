import { useEffect } from 'react';
import {
  compareVersions,
  fetchLatestCliVersion,
  isMachineCliVersionBlocked,
  useLatestCliVersion,
} from '@/machines/cliVersion';
import type { Machine } from '@/model/machine/machine';

export interface CliUpdateAvailability {
  latestVersion: string | null;
  /** False if the machine is `blocked`, because it then shows a stronger warning. */
  hasUpdate: boolean;
  /** Whether the daemon is too old for the app. */
  blocked: boolean;
}

export function useCliUpdateAvailable({
  cliVersion,
}: Pick<Machine, 'cliVersion'>): CliUpdateAvailability {
  const latestVersion = useLatestCliVersion((state) => state.version);
  useEffect(() => {
    if (cliVersion) fetchLatestCliVersion().catch(() => {});
  }, [cliVersion]);

  const blocked = isMachineCliVersionBlocked(cliVersion);
  const hasUpdate = !blocked && compareVersions(cliVersion ?? '', latestVersion ?? '') !== 'none';
  return { latestVersion, hasUpdate, blocked };
}
