import { router } from 'expo-router';
import { machineHref } from '@/machines/machineRoutes';
import type { Claim } from '@/machines/pairing/pairingClaim';

/**
 * Opens the scanner from a screen that adds machines. `from` is this screen's own route parameter: "create-project" if
 * a new project needs the machine, otherwise nothing.
 */
export const openPairingScanner = (from?: string): void =>
  router.navigate({ pathname: '/(main)/scan', params: { from: from ?? 'add-machine' } });

/**
 * Closes the screens that have added a machine to the account. Then shows the new project that needs the machine,
 * or else the machine itself. `from` is the route parameter of the screen in front.
 */
export function leavePairing({ machineId }: Claim, from?: string): void {
  if (from === 'create-project') {
    router.dismissTo('/(main)/create-project');
    return;
  }
  // The screen in front, a scanner or an invitation, was opened by a screen that adds machines. Both close.
  if (from === 'add-machine') router.dismiss();
  router.replace(machineId ? machineHref(machineId) : '/(main)/machines');
}
