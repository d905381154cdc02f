import {
  draftOfValues,
  agentWorkspaceDraftSignature as signatureOf,
} from '@/agents/form/agentDraft';
import type { AgentForm } from '@/agents/form/agentForm';
import type { DesktopAgentSaveResult, desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { createDesktopAgentSaveController } from './saveController';

export interface SavePorts extends Pick<typeof desktopAgentPort, 'saveAgent' | 'getAgent'> {
  createOperationId(): string;
}

/** Has the host save a form's configuration, and the form follow what the host then shows. */
export function configurationSave(ports: SavePorts, form: AgentForm, isCurrent: () => boolean) {
  const controller = createDesktopAgentSaveController({
    createOperationId: ports.createOperationId,
    save: ports.saveAgent,
  });
  /** The host has confirmed it, and has yet to show it. */
  let confirmed: DesktopAgentSaveResult | null = null;

  async function readEditable(agentId: string) {
    const agent = await ports.getAgent(agentId).catch(() => null);
    return agent?.isEditable && agent.id === agentId ? agent : null;
  }

  return {
    isUncertain: controller.isUncertain,

    /** All fields are sent, and nobody tells of those that another device has changed. */
    async takeNewest(agentId: string): Promise<void> {
      const agent = await readEditable(agentId);
      if (agent && isCurrent()) form.follow(agent);
    },

    /** Null when nobody waits for the result any more. Fails with the reason. */
    async save(
      draft: AgentWorkspaceDraft,
      agentId: string | null,
    ): Promise<DesktopAgentSaveResult | null> {
      const { stored } = form.getState();
      if (agentId && stored && signatureOf(draft) === signatureOf(draftOfValues(stored))) {
        return { agentId, requiresRestart: false };
      }
      confirmed ??= await controller.submit(draft, agentId ?? undefined);
      const result = confirmed;
      if (!result || !isCurrent()) return null;
      const agent = agentId ? await readEditable(agentId) : draft;
      if (!isCurrent()) return null;
      if (!agent) throw new Error('agent_projection_pending');
      form.follow(agent, draft);
      confirmed = null;
      return result;
    },
  };
}
