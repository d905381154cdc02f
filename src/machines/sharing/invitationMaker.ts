import { sortGrants } from '@/machines/sharing/grantRules';
import type { MachineGrant, MachineInvite } from '@/model/machine/machineGrant';
import { toMs } from '@/model/text/time';

export interface InvitationCalls {
  listGrants(machineId: string): Promise<MachineGrant[]>;
  createGrant(machineId: string, expiresAt?: string): Promise<MachineInvite>;
  revokeGrant(machineId: string, grantId: string): Promise<void>;
}

/**
 * Makes invitations to one machine. One whose answer never came may have been made all the same, with a
 * link that nobody has: it is withdrawn before the next.
 */
export function createInvitationMaker(machineId: string, calls: InvitationCalls) {
  let unanswered: { expiresAt: string | undefined; known: readonly MachineGrant[] } | null = null;

  async function withdrawUnanswered(): Promise<void> {
    if (!unanswered) return;
    const { expiresAt, known } = unanswered;
    const { pending } = sortGrants(await calls.listGrants(machineId));
    const made = pending.filter(
      (grant) =>
        toMs(grant.expiresAt) === toMs(expiresAt) && !known.some(({ id }) => id === grant.id),
    );
    // Where two never end, one is from another device, and nobody can tell which.
    if (made[0] && made.length === 1) await calls.revokeGrant(machineId, made[0].id);
    unanswered = null;
  }

  /** Without an end an invitation is only told from others by a list that `isWhole`. */
  return async (
    expiresAt: string | undefined,
    known: readonly MachineGrant[],
    isWhole: boolean,
  ): Promise<MachineInvite> => {
    await withdrawUnanswered();
    if (expiresAt || isWhole) unanswered = { expiresAt, known };
    const invite = await calls.createGrant(machineId, expiresAt);
    unanswered = null;
    return invite;
  };
}
