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
  /** False for a blocked machine, which shows a stronger warning. */
  hasUpdate: boolean;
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
