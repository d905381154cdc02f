/** An invitation to use a machine. After a person has accepted it, this record stands for their access. */
export interface MachineGrant {
  id: string;
  granteeId: string | null;
  granteeName: string | null;
  granteeAvatar?: { version: string; thumbUrl: string; originalUrl: string } | null;
  permission: 'view' | 'use' | 'full' | 'admin';
  /** Null: it never expires. */
  expiresAt: string | null;
  revokedAt: string | null;
  createdAt: string;
  redeemed: boolean;
}

/** A new invitation, with the link to pass on. */
export interface MachineInvite {
  grantId: string;
  inviteUrl: string;
  expiresAt: string | null;
}

/** What the invited person sees before accepting. */
export interface MachineGrantPreview {
  ownerName: string;
  machineName: string;
  expiresAt: string | null;
}
