import type { Agent, AgentWorkspaceDraft } from '@/model/agent';
import { isRefusal } from '@/model/apiErrorStatus';
import type { ProfileAvatar } from '@/model/authUser';
import type { Session } from '@/model/session';
import { apiPath, avatarRequest, jsonRequest } from '@/service/apiRequests';
import { type ApiRequest, authApi } from '@/service/httpClient';

const askForAgent = async (path: string, request?: ApiRequest): Promise<Agent> =>
  (await authApi<{ agent: Agent }>(path, request)).agent;

/** The account's catalogue of named agents. Every failure is that of `authApi`. */
export const agentAccountClient = {
  /** A repeated attempt brings the same `assignmentIntentId` and gets the same session. */
  async createRoomSession(agentId: string, assignmentIntentId: string): Promise<Session> {
    const path = apiPath`/agents/${agentId}/sessions`;
    const request = jsonRequest('POST', { assignmentIntentId });
    return (await authApi<{ session: Session }>(path, request)).session;
  },

  async listAgents(): Promise<Agent[]> {
    return (await authApi<{ agents: Agent[] }>('/agents')).agents;
  },

  getAgent(agentId: string): Promise<Agent> {
    return askForAgent(apiPath`/agents/${agentId}`);
  },

  createAgent(draft: AgentWorkspaceDraft): Promise<Agent> {
    return askForAgent('/agents', jsonRequest('POST', draft));
  },

  updateAgent(agentId: string, changes: AgentWorkspaceDraft | { pinned: boolean }): Promise<Agent> {
    return askForAgent(apiPath`/agents/${agentId}`, jsonRequest('PATCH', changes));
  },

  async deleteAgent(agentId: string): Promise<void> {
    await authApi(apiPath`/agents/${agentId}`, { method: 'DELETE' });
  },

  async setAgentAvatar(
    agentId: string,
    body: BodyInit,
    contentType: string,
  ): Promise<ProfileAvatar> {
    const path = apiPath`/agents/${agentId}/avatar`;
    const request = avatarRequest(body, contentType);
    return (await authApi<{ avatar: ProfileAvatar }>(path, request)).avatar;
  },

  async removeAgentAvatar(agentId: string): Promise<void> {
    await authApi(apiPath`/agents/${agentId}/avatar`, { method: 'DELETE' });
  },

  recoverAgent(agentId: string): Promise<Agent> {
    return askForAgent(apiPath`/agents/${agentId}/recover`, { method: 'POST' });
  },

  /** Has the service work what the person said into the draft. */
  configureAgentDraft(transcript: string, draft: AgentWorkspaceDraft): Promise<unknown> {
    return authApi('/agents/configure-draft', jsonRequest('POST', { transcript, draft }));
  },
};

/** The agent is gone. */
export const isAgentAccountNotFound = (error: unknown): boolean => isRefusal(error, 'NOT_FOUND');
