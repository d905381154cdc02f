import type { TFunction } from 'i18next';
import type { MachineGrant } from '@/model/machine/machineGrant';

export const describeExpiry = (expiresAt: string | null, t: TFunction): string =>
  expiresAt
    ? t('machine_share_expires_at', { date: new Date(expiresAt).toLocaleDateString() })
    : t('machine_share_never_expires');

/** The texts for one grant: who has access, until when, and the question before it is revoked. */
export function describeGrant(grant: MachineGrant, machine: string, t: TFunction) {
  const expiry = describeExpiry(grant.expiresAt, t);
  if (!grant.redeemed) {
    return {
      name: t('machine_share_waiting_accept'),
      expiry,
      revoke: t('cancel_invite'),
      question: t('machine_share_cancel_invite_title'),
      consequence: t('machine_share_cancel_invite_body', { machine }),
    };
  }
  const name = grant.granteeName || t('organization_member_unnamed');
  return {
    name,
    expiry,
    revoke: t('revoke'),
    question: t('machine_share_revoke_title'),
    consequence: t('machine_share_revoke_body', { name, machine }),
  };
}
