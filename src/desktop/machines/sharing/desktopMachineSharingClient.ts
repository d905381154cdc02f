import type { MachineGrant, MachineInvite } from '@/model/machineGrant';
import * as read from '@/model/read/fields';
import { allOf, shaped } from '@/model/read/shape';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';

export class DesktopMachineSharingError extends DesktopHostError {
  override name = 'DesktopMachineSharingError';
}

const host = createDesktopPort({
  prefix: 'desktop-machine-sharing',
  Failure: DesktopMachineSharingError,
  unavailable: 'Desktop machine sharing is unavailable.',
});

const textOrNull = read.nullable(read.text);
const readAvatar = shaped<NonNullable<MachineGrant['granteeAvatar']>>({
  version: read.text,
  thumbUrl: read.text,
  originalUrl: read.text,
});

/** Who has access is no matter for guesses: a grant is whole, or the list is no answer. */
const readGrants = shaped<{ grants: MachineGrant[] }>({
  grants: allOf(
    shaped<MachineGrant>({
      id: read.nonEmptyText,
      granteeId: textOrNull,
      granteeName: textOrNull,
      granteeAvatar: (value) => (value == null ? null : readAvatar(value)),
      permission: read.oneOf('view', 'use', 'full', 'admin'),
      expiresAt: textOrNull,
      revokedAt: textOrNull,
      createdAt: read.text,
      redeemed: read.flag,
    }),
  ),
});

const readInvite = shaped<MachineInvite>({
  grantId: read.nonEmptyText,
  inviteUrl: read.nonEmptyText,
  expiresAt: textOrNull,
});

function checked<Value>(value: Value | undefined): Value {
  if (value !== undefined) return value;
  throw new DesktopMachineSharingError(
    'INVALID_OUTPUT',
    'Desktop machine sharing response is invalid.',
  );
}

/** Who else may use a machine of the account, by the host. */
export const desktopMachineSharingClient = {
  async listGrants(machineId: string): Promise<MachineGrant[]> {
    return checked(readGrants(await host.account('machine.grants.list', { machineId }))).grants;
  },

  /** Without `expiresAt` the grant lasts until it is revoked. */
  async createGrant(machineId: string, expiresAt?: string): Promise<MachineInvite> {
    const input = { machineId, ...(expiresAt && { expiresAt }) };
    return checked(readInvite(await host.account('machine.grant.create', input)));
  },

  async revokeGrant(machineId: string, grantId: string): Promise<void> {
    await host.account('machine.grant.revoke', { machineId, grantId });
  },
};
