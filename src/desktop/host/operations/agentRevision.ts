import { emitHostEvent } from '@/desktop/host/events';
import { subscribeAgentRefresh } from '@/model/agent/agentEvents';

const tellRevision = () => emitHostEvent('agent-revision', { agentId: null });

/**
 * Windows follow the host's agents by its word alone. A change whose answer was lost may have been
 * made, so a failure is told too.
 */
export const changingAgents = <Result>(change: Promise<Result>): Promise<Result> =>
  change.finally(tellRevision);

/** Has a window read the agents again when a machine or a room has changed what they are. */
export const tellAgentRevisions = (): (() => void) =>
  subscribeAgentRefresh(({ event }) => {
    // That is what a window makes of a revision.
    if (event !== 'agent.replica.updated') tellRevision();
  });
