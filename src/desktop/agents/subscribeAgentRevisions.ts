import { subscribeAgentRefresh } from '@/model/agent/agentEvents';

/** Calls the listener when the host announces that the account's agents have changed. */
export const subscribeAgentRevisions = (listener: () => void): (() => void) =>
  subscribeAgentRefresh(({ event }) => {
    if (event === 'agent.replica.updated') listener();
  });
