import { emitHostEvent } from '@/desktop/host/events';
import { subscribeAgentRefresh } from '@/model/agent/agentEvents';

const publishRevision = () => emitHostEvent('agent-revision', { agentId: null });

/**
 * Publishes a revision after a change, because windows read the agents again only then. This also
 * happens after a failure: the service may have made the change although its answer was lost.
 */
export const thenPublishRevision = <Result>(change: Promise<Result>): Promise<Result> =>
  change.finally(publishRevision);

/** Publishes a revision when a machine or a room reports changed agents. */
export const publishAgentRevisions = (): (() => void) =>
  subscribeAgentRefresh(({ event }) => {
    // Windows publish `agent.replica.updated` themselves when they receive a revision. Answering that event
    // with another revision would never end.
    if (event !== 'agent.replica.updated') publishRevision();
  });
