import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import type { Machine } from '@/model/machine/machine';
import type {
  MachineGrant,
  MachineGrantPreview,
  MachineInvite,
} from '@/model/machine/machineGrant';
import { lacks, type ReadList, readList, readMember } from '@/model/read/answers';
import { nonEmptyText } from '@/model/read/fields';
import { readMachine } from '@/model/read/readMachine';
import {
  readMachineGrant,
  readMachineGrantPreview,
  readMachineInvite,
} from '@/model/read/readMachineGrant';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { toMs } from '@/model/text/time';
import { randomUUID } from '@/platform/crypto';
import { comparedWith } from '@/service/change';
import { apiPath } from '@/service/http/apiRequests';
import { api, authApi, changeAccount } from '@/service/http/httpClient';
import type { SendChange } from '@/service/http/serviceChanges';
import { useAuthStore } from '@/service/sign-in/authStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { projectAccountClient } from '@/sync/account/clients/projectAccountClient';
import { isSessionDeleted } from '@/sync/account/isSessionDeleted';
import { buildLocalSessionDraft } from '@/sync/account/localSessionDraft';

/** Returns the id of the machine that this account has got access to. See `Proof`. */
export type FindAccepted = (wasRefused: boolean, failure: unknown) => Promise<string | undefined>;

async function listMachines(): Promise<ReadList<Machine>> {
  return readList(await authApi('/machines'), 'machines', readMachine);
}

/** Each grant lets another account use the machine. */
async function listGrants(machineId: string): Promise<ReadList<MachineGrant>> {
  const path = apiPath`/machines/${machineId}/grants`;
  return readList(await authApi(path), 'grants', readMachineGrant);
}

async function revokeGrant(machineId: string, grantId: string): Promise<void> {
  const ids = { machineId, grantId };
  await changeAccount((send) => send('DELETE /machines/:machineId/grants/:grantId', ids), {
    async isMade() {
      const grants = await listGrants(machineId);
      // The grant may be among the records that can't be read.
      return !grants.dropped && !grants.some(({ id, revokedAt }) => id === grantId && !revokedAt);
    },
  });
}

/**
 * The pairing codes of which it is not known yet whether they have worked. For each, the ids of the machines that it has
 * not brought: those from before its first attempt, and those of other codes.
 */
const openClaims = new Map<string, Set<string>>();
useAuthStore.subscribe(({ user }, before) => {
  if (user?.id !== before.user?.id) openClaims.clear();
});

/** Machines, their pairing and sharing, and their projects. The errors are those of `changeAccount`. */
export const machineAccountClient = {
  listMachines,

  /**
   * The service may leave out the machine's id. The caller then has to look for a new machine in the list.
   *
   * A code works only once. If the answer to the first attempt is lost, the next one is refused, and a new machine shows
   * that the first one has worked.
   */
  async claimPair(pairToken: string): Promise<{ machineId?: string }> {
    async function claim(send: SendChange) {
      const answer = (await send('POST /machines/pair/claim', {}, { pairToken })) as {
        machine?: { id?: string };
        machineId?: string;
      };
      return { machineId: nonEmptyText(answer.machine?.id) ?? nonEmptyText(answer.machineId) };
    }
    // This kind of code signs in a computer, which does not have to appear in the list.
    if (pairToken.startsWith('auth-'))
      return changeAccount(claim, { uncheckable: 'device_sign_in' });

    async function readOthers(): Promise<Set<string>> {
      const others =
        openClaims.get(pairToken) ?? new Set((await listMachines()).map(({ id }) => id));
      openClaims.set(pairToken, others);
      return others;
    }
    const proof = await comparedWith(readOthers, async (others) => {
      const found = (await listMachines()).find(
        ({ id, role }) => role !== 'granted' && !others.has(id),
      );
      return found && { machineId: found.id };
    });
    try {
      const { machineId } = await changeAccount(claim, proof);
      openClaims.delete(pairToken);
      if (machineId) for (const known of openClaims.values()) known.add(machineId);
      return { machineId };
    } catch (error) {
      if (!isUnconfirmed(error)) openClaims.delete(pairToken);
      throw error;
    }
  },

  async updateMachine(machineId: string, name: string): Promise<void> {
    await changeAccount((send) => send('PATCH /machines/:machineId', { machineId }, { name }), {
      isMade: async () =>
        (await listMachines()).some((machine) => machine.id === machineId && machine.name === name),
    });
  },

  async removeMachine(machineId: string): Promise<void> {
    await changeAccount((send) => send('DELETE /machines/:machineId', { machineId }), {
      isMade: async () => lacks(await listMachines(), machineId),
    });
  },

  listGrants,

  /**
   * Without `expiresAt` the grant lasts until it is revoked. If the answer is lost, nobody knows the link of the new
   * grant. The grant is then revoked, and the call fails.
   */
  async createGrant(machineId: string, expiresAt?: string): Promise<MachineInvite> {
    /**
     * Finds the grants of this call by their end, which is exact to the millisecond. Grants without an end are left
     * out, because another device may have created them.
     */
    const findMade = async () =>
      (await listGrants(machineId)).filter(
        ({ redeemed, revokedAt, ...grant }) =>
          !redeemed && !revokedAt && expiresAt && toMs(grant.expiresAt) === toMs(expiresAt),
      );
    const invite = await changeAccount(
      async (send) => {
        const body = expiresAt ? { expiresAt } : {};
        const answer = await send('POST /machines/:machineId/grants', { machineId }, body);
        return readMember({ invite: answer }, 'invite', readMachineInvite);
      },
      { isMade: async () => (await findMade()).length > 0 },
    );
    // A browser may send the request twice by itself, which creates two grants.
    const made = await findMade().catch(() => []);
    const unknown = made.filter(({ id }) => id !== invite?.grantId);
    await Promise.all(unknown.map(({ id }) => revokeGrant(machineId, id).catch(() => {})));
    if (!invite) throw new Error('grant_link_lost');
    return invite;
  },

  revokeGrant,

  /** Also works while nobody is signed in, since the invited person may have no account yet. */
  async previewGrant(shareToken: string): Promise<MachineGrantPreview> {
    const call = useAuthStore.getState().isAuthenticated ? authApi : api;
    const preview = await call(apiPath`/machines/grants/${shareToken}/preview`);
    return readMember({ preview }, 'preview', readMachineGrantPreview);
  },

  /** Returns the id of the machine that is now shared with this account. `find` finds it after a lost answer. */
  redeemGrant: (shareToken: string, find: FindAccepted): Promise<string> =>
    changeAccount(
      async (send) =>
        readMember(
          await send('POST /machines/grants/redeem', {}, { shareToken }),
          'machineId',
          nonEmptyText,
        ),
      { find },
    ),

  /** The agents that can be installed on a machine, as the service describes them. */
  async listAgentCatalog(): Promise<unknown[]> {
    return (await authApi<{ agents: unknown[] }>('/public/acp-agents')).agents;
  },

  createProject: projectAccountClient.createProject,

  /** Only stores a draft session. `ensureLocalSession` creates it at the service. */
  async createSession(input: SessionLaunchPayload): Promise<Session> {
    const userId = useAuthStore.getState().user?.id ?? '';
    const draft = buildLocalSessionDraft(input, userId, `sess_${randomUUID()}`);
    await accountRuntime.persistSession(draft);
    return draft;
  },

  /**
   * Deletes the session at the service, but nothing on this device. So call this only for a session that was
   * just created and is in no list yet. For all others, call `accountRuntime.deleteSession`.
   */
  async deleteSession(sessionId: string): Promise<void> {
    const body = { nativeCleanupPolicy: 'none' };
    await changeAccount((send) => send('DELETE /sessions/:sessionId', { sessionId }, body), {
      isMade: () => isSessionDeleted(authApi, sessionId),
    });
  },
};

/**
 * Whether the request failed because the user has to sign in again, and not because of a wrong pairing code.
 */
export const isMachineAccountUnauthorized = (error: unknown): boolean =>
  apiErrorStatus(error) === 401;
