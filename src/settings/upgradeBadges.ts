import { compareVersions, isMachineCliVersionBlocked } from '@/machines/cliVersion';
import type { Machine } from '@/model/machine';
import type { RelayConnectivitySnapshot } from '@/model/relayConnectivity';

export const hasMachineCliUpgradeBadge = (
  machines: readonly Pick<Machine, 'cliVersion'>[],
  latestCliVersion: string | null,
): boolean =>
  machines.some(
    ({ cliVersion }) =>
      isMachineCliVersionBlocked(cliVersion) ||
      compareVersions(cliVersion ?? '', latestCliVersion ?? '') !== 'none',
  );

/** The service no longer speaks with this version of the app. */
export const isCompatibilityBlocked = (snapshot: RelayConnectivitySnapshot | null): boolean =>
  snapshot?.phase === 'blocked' && snapshot.reason === 'version_unsupported';
