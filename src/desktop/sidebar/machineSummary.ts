import type { Machine } from '@/model/machine/machine';

export interface DesktopMachineSummary {
  total: number;
  /** Machines that can be reached. A machine with paused remote access does not count. */
  online: number;
}

export type DesktopMachineSummaryTone = 'complete' | 'partial' | 'offline' | 'inactive';

export const getDesktopMachineSummary = (
  machines: readonly Pick<Machine, 'online' | 'remoteAccessDisabledAt'>[],
): DesktopMachineSummary => ({
  total: machines.length,
  online: machines.filter((machine) => machine.online && !machine.remoteAccessDisabledAt).length,
});

export function getDesktopMachineSummaryTone({
  total,
  online,
}: DesktopMachineSummary): DesktopMachineSummaryTone {
  if (total === 0) return 'inactive';
  if (online === 0) return 'offline';
  return online === total ? 'complete' : 'partial';
}
