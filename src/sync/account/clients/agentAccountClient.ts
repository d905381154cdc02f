import type { ProfileAvatar } from '@/model/account/authUser';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { isRefusal, unlessGone } from '@/model/failure/apiErrorStatus';
import { type ReadList, readList, readMember } from '@/model/read/answers';
import { readAgent } from '@/model/read/readAgent';
import { readAvatar } from '@/model/read/readAvatar';
import { readSession } from '@/model/read/readSession';
import type { Session } from '@/model/session/session';
import { deepEqual } from '@/model/value/deepEqual';
import { hasValues } from '@/model/value/hasValues';
import { cannotTell, comparedWith } from '@/service/change';
import { apiPath, avatarRequest } from '@/service/http/apiRequests';
import { authApi, changeAccount } from '@/service/http/httpClient';
import type { SendChange } from '@/service/http/serviceChanges';

const readAnswer = (answer: unknown) => readMember(answer, 'agent', readAgent);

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
  createRoomSession(agentId: string, assignmentIntentId: string): Promise<Session> {
    const assign = async (send: SendChange) =>
      readMember(
        await send('POST /agents/:agentId/sessions', { agentId }, { assignmentIntentId }),
        'session',
        readSession,
      );
    return changeAccount(assign, { find: () => changeAccount(assign, 'repeatable') });
  },

  async listAgents(): Promise<ReadList<Agent>> {
    return readList(await authApi('/agents'), 'agents', readAgent);
  },

  async getAgent(agentId: string): Promise<Agent> {
    return readAnswer(await authApi(apiPath`/agents/${agentId}`));
  },

  /**
   * If the answer is lost, an agent with the same configuration that is not in `existing` counts as the new one,
   * because the service cannot recognise a repeated request. `existing` is undefined if it is unknown.
   */
  createAgent(draft: AgentWorkspaceDraft, existing?: readonly Agent[]): Promise<Agent> {
    const isNew = (agent: Agent) => existing?.every(({ id }) => id !== agent.id);
    return changeAccount(async (send) => readAnswer(await send('POST /agents', {}, draft)), {
      async find(wasRefused) {
        if (!existing) return cannotTell(wasRefused);
        const agents = await agentAccountClient.listAgents();
        return agents.find((agent) => isNew(agent) && hasChanges(agent, draft));
      },
    });
  },

  updateAgent(agentId: string, changes: AgentChanges): Promise<Agent> {
    return changeAccount(
      async (send) => readAnswer(await send('PATCH /agents/:agentId', { agentId }, changes)),
      {
        async find() {
          const agent = await agentAccountClient.getAgent(agentId);
          return hasChanges(agent, changes) ? agent : null;
        },
      },
    );
  },

  async deleteAgent(agentId: string): Promise<void> {
    await changeAccount((send) => send('DELETE /agents/:agentId', { agentId }), {
      isMade: async () => !(await agentAccountClient.getAgent(agentId).catch(unlessGone)),
    });
  },

  async setAgentAvatar(
    agentId: string,
    body: BodyInit,
    contentType: string,
  ): Promise<ProfileAvatar> {
    const picture = avatarRequest(body, contentType);
    const read = () => avatarOf(agentId);
    const proof = await comparedWith(read, async (before) => {
      const shown = await read();
      return deepEqual(shown, before) ? null : shown;
    });
    return changeAccount(
      async (send) =>
        readMember(
          await send('PUT /agents/:agentId/avatar', { agentId }, undefined, picture),
          'avatar',
          readAvatar,
        ),
      proof,
    );
  },

  async removeAgentAvatar(agentId: string): Promise<void> {
    await changeAccount((send) => send('DELETE /agents/:agentId/avatar', { agentId }), {
      isMade: async () => !(await avatarOf(agentId)),
    });
  },

  /** Lets the service repair an agent whose `repairAction` is "retry". */
  recoverAgent(agentId: string): Promise<Agent> {
    return changeAccount(
      async (send) => readAnswer(await send('POST /agents/:agentId/recover', { agentId })),
      {
        async find() {
          const agent = await agentAccountClient.getAgent(agentId);
          return agent.repairAction === 'retry' ? null : agent;
        },
      },
    );
  },

  /** The service fills in the agent's form from what the user has said (`transcript`). */
  configureAgentDraft(transcript: string, draft: AgentWorkspaceDraft): Promise<unknown> {
    return changeAccount(
      (send) => send('POST /agents/configure-draft', {}, { transcript, draft }),
      'repeatable',
    );
  },
};

/** Whether the service no longer has the agent. */
export const isAgentAccountNotFound = (error: unknown): boolean => isRefusal(error, 'NOT_FOUND');
