import { compareVersions, isMachineCliVersionBlocked } from '@/machines/cliVersion';
import type { Machine } from '@/model/machine/machine';

export const hasMachineCliUpgradeBadge = (
  machines: readonly Pick<Machine, 'cliVersion'>[],
  latestCliVersion: string | null,
): boolean =>
  machines.some(
    ({ cliVersion }) =>
      isMachineCliVersionBlocked(cliVersion) ||
      compareVersions(cliVersion ?? '', latestCliVersion ?? '') !== 'none',
  );
