import { subscribeAgentRefresh } from '@/model/agent/agentEvents';

/** Calls back when the host says that its agents have changed. */
export const subscribeAgentRevisions = (listener: () => void): (() => void) =>
  subscribeAgentRefresh(({ event }) => {
    if (event === 'agent.replica.updated') listener();
  });
