import { sortGrants } from '@/machines/sharing/grantRules';
import { isDenied } from '@/model/failure/apiErrorStatus';
import type { MachineGrant, MachineInvite } from '@/model/machine/machineGrant';
import type { ReadList } from '@/model/read/answers';
import { toMs } from '@/model/text/time';

export interface InvitationCalls {
  listGrants(machineId: string): Promise<ReadList<MachineGrant>>;
  createGrant(machineId: string, expiresAt?: string): Promise<MachineInvite>;
  revokeGrant(machineId: string, grantId: string): Promise<void>;
}

/**
 * Creates invitations to one machine. If the answer to a request is lost, an invitation may exist whose link
 * nobody knows. Such an invitation is revoked before the next one is created. The app finds it by its expiry
 * time, which is exact to the millisecond, so that no other invitation has the same one. An invitation that
 * never expires is not revoked, because it could also be one that another device has created.
 */
export function createInvitationMaker(machineId: string, calls: InvitationCalls) {
  /** The expiry time of the invitation that may exist without a known link. */
  let unansweredEnd: string | undefined;

  async function withdrawUnanswered(): Promise<void> {
    if (!unansweredEnd) return;
    const end = toMs(unansweredEnd);
    const { pending } = sortGrants(await calls.listGrants(machineId));
    const made = pending.find(({ expiresAt }) => toMs(expiresAt) === end);
    if (made) await calls.revokeGrant(machineId, made.id);
    unansweredEnd = undefined;
  }

  return async (expiresAt?: string): Promise<MachineInvite> => {
    await withdrawUnanswered();
    try {
      return await calls.createGrant(machineId, expiresAt);
    } catch (error) {
      if (!isDenied(error)) unansweredEnd = expiresAt;
      throw error;
    }
  };
}
