import type { ProfileAvatar } from '@/model/account/authUser';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { type ReadList, readList, readMember } from '@/model/read/answers';
import { readAgent } from '@/model/read/readAgent';
import { readAvatar } from '@/model/read/readAvatar';
import { readSession } from '@/model/read/readSession';
import type { Session } from '@/model/session/session';
import { deepEqual } from '@/model/value/deepEqual';
import { hasValues } from '@/model/value/hasValues';
import { apiPath, avatarRequest, jsonRequest } from '@/service/http/apiRequests';
import { type ApiRequest, authApi } from '@/service/http/httpClient';
import { makeChange, makeOrFind } from '@/service/makeChange';

const askForAgent = async (path: string, request?: ApiRequest): Promise<Agent> =>
  readMember(await authApi(path, request), 'agent', readAgent);

const avatarOf = async (agentId: string): Promise<ProfileAvatar | null> =>
  (await agentAccountClient.getAgent(agentId)).avatar;

type AgentChanges = AgentWorkspaceDraft | { pinned: boolean };

/** Whether the service has made the changes. `permissionConfirmation` is only part of the request. */
function hasChanges(agent: Agent, changes: AgentChanges): boolean {
  if ('pinned' in changes) return !!agent.pinnedAt === changes.pinned;
  const { permissionConfirmation, ...configuration } = changes;
  return hasValues(agent, configuration);
}

/** The account's named agents at the service. The errors are those of `authApi`. */
export const agentAccountClient = {
  /** A repeated request with the same `assignmentIntentId` returns the same session. */
  async createRoomSession(agentId: string, assignmentIntentId: string): Promise<Session> {
    const path = apiPath`/agents/${agentId}/sessions`;
    const request = jsonRequest('POST', { assignmentIntentId });
    return readMember(await authApi(path, request), 'session', readSession);
  },

  async listAgents(): Promise<ReadList<Agent>> {
    return readList(await authApi('/agents'), 'agents', readAgent);
  },

  getAgent(agentId: string): Promise<Agent> {
    return askForAgent(apiPath`/agents/${agentId}`);
  },

  createAgent(draft: AgentWorkspaceDraft): Promise<Agent> {
    return askForAgent('/agents', jsonRequest('POST', draft));
  },

  updateAgent(agentId: string, changes: AgentChanges): Promise<Agent> {
    return makeOrFind(
      () => askForAgent(apiPath`/agents/${agentId}`, jsonRequest('PATCH', changes)),
      async () => {
        const agent = await agentAccountClient.getAgent(agentId);
        return hasChanges(agent, changes) ? agent : null;
      },
    );
  },

  async deleteAgent(agentId: string): Promise<void> {
    await makeChange(
      () => authApi(apiPath`/agents/${agentId}`, { method: 'DELETE' }),
      () => agentAccountClient.getAgent(agentId).then(() => false, isAgentAccountNotFound),
    );
  },

  async setAgentAvatar(
    agentId: string,
    body: BodyInit,
    contentType: string,
  ): Promise<ProfileAvatar> {
    const path = apiPath`/agents/${agentId}/avatar`;
    const request = avatarRequest(body, contentType);
    const before = await avatarOf(agentId);
    return makeOrFind(
      async () => readMember(await authApi(path, request), 'avatar', readAvatar),
      async () => {
        const shown = await avatarOf(agentId);
        return deepEqual(shown, before) ? null : shown;
      },
    );
  },

  async removeAgentAvatar(agentId: string): Promise<void> {
    await makeChange(
      () => authApi(apiPath`/agents/${agentId}/avatar`, { method: 'DELETE' }),
      async () => !(await avatarOf(agentId)),
    );
  },

  recoverAgent(agentId: string): Promise<Agent> {
    return askForAgent(apiPath`/agents/${agentId}/recover`, { method: 'POST' });
  },

  /** The service fills in the agent's form from what the user has said (`transcript`). */
  configureAgentDraft(transcript: string, draft: AgentWorkspaceDraft): Promise<unknown> {
    return authApi('/agents/configure-draft', jsonRequest('POST', { transcript, draft }));
  },
};

/** Whether the service no longer has the agent. */
export const isAgentAccountNotFound = (error: unknown): boolean => isRefusal(error, 'NOT_FOUND');
