import type {
  DesktopAgentSaveRequest,
  DesktopAgentSaveResult,
} from '@/desktop/bridge/desktopAgentPort';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { errorMessage } from '@/model/failure/errorMessage';

/** Error messages that mean that nothing was saved, so that it is safe to try again. */
const NOTHING_SAVED =
  /^(agent_validation_failed:.*|agent_(save_failed|editor_busy|operation_mismatch|editor_limit|account_changed))$/s;

/**
 * The last save, in one of these states:
 *
 *   open       it is being sent, or has failed and nothing was saved: the same draft is sent again with
 *              the same id, another draft with a new id
 *   done       saved
 *   unseen     saved, but the host does not return the new version yet: only the same draft is sent again
 *   uncertain  it is unknown whether the agent was saved: nothing is sent any more
 */
interface Attempt {
  request: DesktopAgentSaveRequest;
  signature: string;
  state: 'open' | 'done' | 'unseen' | 'uncertain';
}

interface Options {
  createOperationId(): string;
  save(request: DesktopAgentSaveRequest): Promise<DesktopAgentSaveResult>;
}

/**
 * Saves an agent, and never creates or changes it twice. On failure, the error's message comes from the host,
 * or is "agent_projection_pending" or "agent_save_uncertain".
 */
export function createDesktopAgentSaveController({ createOperationId, save }: Options) {
  let last: Attempt | null = null;
  let isSending = false;

  function attemptFor(draft: AgentWorkspaceDraft, agentId?: string): Attempt | null {
    const signature = JSON.stringify([agentId, draft]);
    const isSame = last?.signature === signature;
    if (last?.state === 'uncertain') throw new Error('agent_save_uncertain');
    if (last?.state === 'done' && !agentId) return null;
    if (last?.state === 'unseen' && !isSame) throw new Error('agent_projection_pending');
    if (last && isSame && last.state !== 'done') return last;
    const operationId = createOperationId();
    return {
      request: { operationId, ...(agentId && { agentId }), draft },
      signature,
      state: 'open',
    };
  }

  return {
    isUncertain: () => last?.state === 'uncertain',

    /** Returns null if nothing was sent: another request is running, or the new agent exists already. */
    async submit(
      draft: AgentWorkspaceDraft,
      agentId?: string,
    ): Promise<DesktopAgentSaveResult | null> {
      if (isSending) return null;
      const attempt = attemptFor(draft, agentId);
      if (!attempt) return null;
      last = attempt;
      isSending = true;
      try {
        const result = await save(attempt.request);
        attempt.state = 'done';
        return result;
      } catch (error) {
        const reason = errorMessage(error);
        if (reason === 'agent_projection_pending') attempt.state = 'unseen';
        else if (!NOTHING_SAVED.test(reason)) attempt.state = 'uncertain';
        throw error;
      } finally {
        isSending = false;
      }
    },
  };
}
