import type { TFunction } from 'i18next';

export const describeExpiry = (expiresAt: string | null, t: TFunction): string =>
  expiresAt
    ? t('machine_share_expires_at', { date: new Date(expiresAt).toLocaleDateString() })
    : t('machine_share_never_expires');
