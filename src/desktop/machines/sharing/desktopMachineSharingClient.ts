import { unlessGone } from '@/model/failure/apiErrorStatus';
import type { MachineGrant, MachineInvite } from '@/model/machine/machineGrant';
import * as read from '@/model/read/fields';
import { readMachineGrant, readMachineInvite } from '@/model/read/readMachineGrant';
import { allOf, memberOf, strictly } from '@/model/read/shape';
import { accountCalls, ignored } from '@/platform/desktopHost/accountCalls';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';

export class DesktopMachineSharingError extends DesktopHostError {
  override name = 'DesktopMachineSharingError';
}

const port = createDesktopPort({
  prefix: 'desktop-machine-sharing',
  Failure: DesktopMachineSharingError,
  unavailable: 'Desktop machine sharing is unavailable.',
});

const call = accountCalls(
  port,
  DesktopMachineSharingError,
  'Desktop machine sharing response is invalid.',
);

const textOrNull = read.nullable(read.text);
const timeOrNull = read.nullable(read.time);

/** Rejects the whole list if one grant is incomplete: the list must show everybody who has access. */
const readGrants = allOf(
  strictly(readMachineGrant, {
    granteeId: textOrNull,
    granteeName: textOrNull,
    permission: read.oneOf('view', 'use', 'full', 'admin'),
    expiresAt: timeOrNull,
    revokedAt: timeOrNull,
    createdAt: read.text,
    redeemed: read.flag,
  }),
);

const readInvite = strictly(readMachineInvite, {
  inviteUrl: read.nonEmptyText,
  expiresAt: timeOrNull,
});

/** Reads and changes who else may use a machine, through the host. */
export const desktopMachineSharingClient = {
  listGrants: (machineId: string): Promise<MachineGrant[]> =>
    call('machine.grants.list', { machineId }, memberOf('grants', readGrants)),

  /** Without `expiresAt` the grant lasts until it is revoked. */
  createGrant: (machineId: string, expiresAt?: string): Promise<MachineInvite> =>
    call('machine.grant.create', { machineId, ...(expiresAt && { expiresAt }) }, readInvite),

  async revokeGrant(machineId: string, grantId: string): Promise<void> {
    await call('machine.grant.revoke', { machineId, grantId }, ignored).catch(unlessGone);
  },
};
