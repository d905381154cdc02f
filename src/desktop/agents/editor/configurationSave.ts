import {
  draftOfValues,
  agentWorkspaceDraftSignature as signatureOf,
} from '@/agents/form/agentDraft';
import type { AgentForm } from '@/agents/form/agentForm';
import { agentValidationMessageKey } from '@/agents/saveMessages';
import type { DesktopAgentSaveResult, desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import type { PlainMessageKey } from '@/i18n/keys';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { errorMessage } from '@/model/failure/errorMessage';
import { createDesktopAgentSaveController } from './saveController';

export interface SavePorts extends Pick<typeof desktopAgentPort, 'saveAgent' | 'getNewestAgent'> {
  createOperationId(): string;
}

export interface Refusal {
  messageKey: PlainMessageKey;
  /**
   * Why the form is locked. "unseen": the agent is saved, but the host does not return the new version yet.
   * "uncertain": it is unknown whether the agent was saved, so nothing more is sent. "gone": another device
   * has deleted the agent.
   */
  lock?: 'unseen' | 'uncertain' | 'gone';
}

export const GONE = { messageKey: 'failure_gone', lock: 'gone' } as const satisfies Refusal;

/** Makes the host save the form's settings. Then the form loads the agent as the host has stored it. */
export function configurationSave(ports: SavePorts, form: AgentForm, isCurrent: () => boolean) {
  const controller = createDesktopAgentSaveController({
    createOperationId: ports.createOperationId,
    save: ports.saveAgent,
  });
  /** A save that the host has confirmed while it still returns the old version of the agent. */
  let confirmed: DesktopAgentSaveResult | null = null;

  /** Returns null if the host has no such agent. Fails if the agent can't be read or edited. */
  async function readNewest(agentId: string) {
    const agent = await ports.getNewestAgent(agentId);
    if (agent && !(agent.isEditable && agent.id === agentId)) throw new Error('agent_unreadable');
    return agent;
  }

  /** Whether the agent was deleted. If the host can't answer, the agent counts as existing. */
  const isGone = (agentId: string): Promise<boolean> =>
    ports.getNewestAgent(agentId).then(
      (agent) => !agent,
      () => false,
    );

  async function explain(error: unknown, agentId: string | null): Promise<Refusal> {
    const reason = errorMessage(error);
    if (reason === 'agent_projection_pending') {
      return { messageKey: 'agents_save_projection_pending', lock: 'unseen' };
    }
    if (controller.isUncertain()) {
      return { messageKey: 'agents_save_result_unknown', lock: 'uncertain' };
    }
    if (agentId && (await isGone(agentId))) return GONE;
    if (!reason.startsWith('agent_validation_failed:')) return { messageKey: 'agents_save_failed' };
    const defaultKey = agentId ? 'agents_save_failed' : 'agents_create_failed';
    return { messageKey: agentValidationMessageKey(reason, defaultKey) };
  }

  /**
   * Returns null if the editor has closed or the account has changed. If the save fails, throws an error with
   * the reason's code as its message.
   */
  async function sendThenReload(
    draft: AgentWorkspaceDraft,
    agentId: string | null,
  ): Promise<DesktopAgentSaveResult | null> {
    confirmed ??= await controller.submit(draft, agentId ?? undefined);
    const result = confirmed;
    if (!result || !isCurrent()) return null;
    const agent = agentId ? await readNewest(agentId).catch(() => null) : draft;
    if (!isCurrent()) return null;
    if (!agent) throw new Error('agent_projection_pending');
    form.showStored(agent, draft);
    confirmed = null;
    return result;
  }

  return {
    /**
     * Loads changes by other devices. Saving sends all fields, and would otherwise undo them. So if this returns
     * false, nothing may be saved. If the agent no longer exists, the save itself finds out.
     */
    async loadNewest(agentId: string): Promise<boolean> {
      const agent = await readNewest(agentId).catch(() => undefined);
      if (agent && isCurrent()) form.showStored(agent);
      return agent !== undefined;
    },

    /** Returns null if the editor has closed or the account has changed. Never fails. */
    async save(
      draft: AgentWorkspaceDraft,
      agentId: string | null,
    ): Promise<DesktopAgentSaveResult | Refusal | null> {
      const { stored } = form.getState();
      if (agentId && stored && signatureOf(draft) === signatureOf(draftOfValues(stored))) {
        return { agentId, requiresRestart: false };
      }
      return sendThenReload(draft, agentId).catch((error) => explain(error, agentId));
    },
  };
}
