import type { DesktopAccountRuntimeState } from '@/desktop/bridge/desktopAccountRuntime';
import type { DesktopControl } from '@/desktop/machines/thisComputer/desktopControl';

export const isThisComputer = (machineId: string, { status }: DesktopControl): boolean =>
  !!status?.machineId && status.machineId === machineId;

/** Whether the machine is this computer, and the client is not installed here any more. */
export const isClientMissing = (machineId: string, control: DesktopControl): boolean =>
  isThisComputer(machineId, control) && control.connectorSource?.kind === 'missing';

export const isAccountReady = (
  { accountId, bootstrapped, status }: DesktopAccountRuntimeState,
  signedInId: string,
): boolean => accountId === signedInId && bootstrapped && status?.phase === 'ready';
