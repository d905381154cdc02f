import { emitHostEvent } from '@/desktop/host/events';
import { subscribeAgentRefresh } from '@/model/agent/agentEvents';

const tellRevision = () => emitHostEvent('agent-revision', { agentId: null });

/**
 * Announces a revision after a change, because windows read the agents again only then. A failure
 * is announced too: the service may have made the change, and only the answer was lost.
 */
export const changingAgents = <Result>(change: Promise<Result>): Promise<Result> =>
  change.finally(tellRevision);

/** Announces a revision when a machine or a room reports changed agents. */
export const tellAgentRevisions = (): (() => void) =>
  subscribeAgentRefresh(({ event }) => {
    // Windows publish `agent.replica.updated` themselves when they receive a revision. Answering
    // that with another revision would never end.
    if (event !== 'agent.replica.updated') tellRevision();
  });
