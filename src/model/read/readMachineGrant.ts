import type {
  MachineGrant,
  MachineGrantPreview,
  MachineInvite,
} from '@/model/machine/machineGrant';
import * as read from '@/model/read/fields';

export const readMachineGrant = read.record<MachineGrant>({
  id: read.id,
  granteeId: read.orNull(read.text),
  granteeName: read.orNull(read.text),
  granteeAvatar: read.nullable(
    read.record<NonNullable<MachineGrant['granteeAvatar']>>({
      version: read.textOrEmpty,
      thumbUrl: read.needed(read.text),
      originalUrl: read.needed(read.text),
    }),
  ),
  permission: read.orElse(read.oneOf('view', 'use', 'full', 'admin'), 'use'),
  expiresAt: read.orNull(read.time),
  revokedAt: read.orNull(read.time),
  createdAt: read.timeOrEmpty,
  redeemed: read.orElse(read.flag, false),
});

export const readMachineInvite = read.record<MachineInvite>({
  grantId: read.id,
  inviteUrl: read.needed(read.text),
  expiresAt: read.orNull(read.time),
});

/** The machine's name is required: nobody should accept an invitation without knowing the machine. */
export const readMachineGrantPreview = read.record<MachineGrantPreview>({
  ownerName: read.textOrEmpty,
  machineName: read.needed(read.text),
  expiresAt: read.orNull(read.time),
});
