import { apiErrorStatus, unlessGone } from '@/model/failure/apiErrorStatus';
import type { Machine } from '@/model/machine/machine';
import type {
  MachineGrant,
  MachineGrantPreview,
  MachineInvite,
} from '@/model/machine/machineGrant';
import { type ReadList, readList, readMember } from '@/model/read/answers';
import { nonEmptyText } from '@/model/read/fields';
import { readMachine } from '@/model/read/readMachine';
import {
  readMachineGrant,
  readMachineGrantPreview,
  readMachineInvite,
} from '@/model/read/readMachineGrant';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { randomUUID } from '@/platform/crypto';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { api, authApi } from '@/service/http/httpClient';
import { useAuthStore } from '@/service/sign-in/authStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { projectAccountClient } from '@/sync/account/clients/projectAccountClient';
import { buildLocalSessionDraft } from '@/sync/account/localSessionDraft';

/** Machines, their pairing and sharing, and their projects. The errors are those of `authApi`. */
export const machineAccountClient = {
  async listMachines(): Promise<ReadList<Machine>> {
    return readList(await authApi('/machines'), 'machines', readMachine);
  },

  /**
   * The service may leave out the machine's id. The caller then has to look for a new machine in the list.
   */
  async claimPair(pairToken: string): Promise<{ machineId?: string }> {
    const answer = await authApi<{ machine?: { id?: string }; machineId?: string }>(
      '/machines/pair/claim',
      jsonRequest('POST', { pairToken }),
    );
    return { machineId: nonEmptyText(answer.machine?.id) ?? nonEmptyText(answer.machineId) };
  },

  async updateMachine(machineId: string, name: string): Promise<void> {
    await authApi(apiPath`/machines/${machineId}`, jsonRequest('PATCH', { name }));
  },

  async removeMachine(machineId: string): Promise<void> {
    await authApi(apiPath`/machines/${machineId}`, { method: 'DELETE' }).catch(unlessGone);
  },

  /** Each grant lets another account use the machine. */
  async listGrants(machineId: string): Promise<ReadList<MachineGrant>> {
    const path = apiPath`/machines/${machineId}/grants`;
    return readList(await authApi(path), 'grants', readMachineGrant);
  },

  /** Without `expiresAt` the grant lasts until it is revoked. */
  async createGrant(machineId: string, expiresAt?: string): Promise<MachineInvite> {
    const request = jsonRequest('POST', expiresAt ? { expiresAt } : {});
    const invite = await authApi(apiPath`/machines/${machineId}/grants`, request);
    return readMember({ invite }, 'invite', readMachineInvite);
  },

  async revokeGrant(machineId: string, grantId: string): Promise<void> {
    const path = apiPath`/machines/${machineId}/grants/${grantId}`;
    await authApi(path, { method: 'DELETE' }).catch(unlessGone);
  },

  /** Also works while nobody is signed in, since the invited person may have no account yet. */
  async previewGrant(shareToken: string): Promise<MachineGrantPreview> {
    const call = useAuthStore.getState().isAuthenticated ? authApi : api;
    const preview = await call(apiPath`/machines/grants/${shareToken}/preview`);
    return readMember({ preview }, 'preview', readMachineGrantPreview);
  },

  /** Returns the id of the machine that is now shared with this account. */
  async redeemGrant(shareToken: string): Promise<string> {
    const request = jsonRequest('POST', { shareToken });
    return readMember(await authApi('/machines/grants/redeem', request), 'machineId', nonEmptyText);
  },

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
    const request = jsonRequest('DELETE', { nativeCleanupPolicy: 'none' });
    await authApi(apiPath`/sessions/${sessionId}`, request);
  },
};

/**
 * Whether the request failed because the user has to sign in again, and not because of a wrong pairing code.
 */
export const isMachineAccountUnauthorized = (error: unknown): boolean =>
  apiErrorStatus(error) === 401;
