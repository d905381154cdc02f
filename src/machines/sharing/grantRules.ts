import type { MachineGrant } from '@/model/machine/machineGrant';
import { serviceNow } from '@/service/http/serviceClock';

const DAY_MS = 86_400_000;
const DAYS = { '1d': 1, '7d': 7, '30d': 30, forever: null };

export type Expiry = keyof typeof DAYS;

export const EXPIRY_CHOICES = Object.keys(DAYS) as Expiry[];

/** When an invitation that is created now expires, or undefined if it never does. */
export function expiryTime(expiry: Expiry, now = serviceNow()): string | undefined {
  const days = DAYS[expiry];
  return days ? new Date(now + days * DAY_MS).toISOString() : undefined;
}

/** The people who have access, and the open invitations. Revoked and expired grants are left out. */
export function sortGrants(grants: readonly MachineGrant[], now = serviceNow()) {
  const live = grants.filter(
    ({ revokedAt, expiresAt }) => !revokedAt && (!expiresAt || Date.parse(expiresAt) > now),
  );
  return {
    people: live.filter(({ redeemed }) => redeemed),
    pending: live.filter(({ redeemed }) => !redeemed),
  };
}
