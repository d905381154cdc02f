import { useEffect } from 'react';
import { onNetworkReturn } from '@/platform/onNetworkReturn';
import { useLatest } from '@/ui/useLatest';

/**
 * Calls `reload` when the device is online again, so that nobody has to press "Retry" after a tunnel. Pass undefined
 * while there is nothing to reload.
 */
export function useReloadOnline(reload: (() => void) | undefined): void {
  const latest = useLatest(reload);
  const isNeeded = !!reload;
  useEffect(() => (isNeeded ? onNetworkReturn(() => latest()?.()) : undefined), [isNeeded, latest]);
}
