import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { createEventBus } from '@/model/screen/eventBus';

/** An event after which lists and details of agents may be out of date, as a rule a relay frame. */
export type AgentRefreshEvent = RelayEventFrame;

const REFRESHING_EVENTS = new Set([
  'machine.removed',
  'machine.status',
  'room.binding.updated',
  'room.membership.updated',
]);

const bus = createEventBus<AgentRefreshEvent>('agentEvents');

export const subscribeAgentRefresh = bus.subscribe;

/** Offers a relay event to the agent listeners; false when it does not concern agents. */
export function publishAgentRefreshEvent(frame: RelayEventFrame): boolean {
  if (!REFRESHING_EVENTS.has(frame.event)) return false;
  bus.publish(frame);
  return true;
}

/** Tells the screens that the agents stored on the phone changed. */
export function publishAgentReplicaRevision(): void {
  bus.publish({ type: 'event', event: 'agent.replica.updated', payload: { agentId: null } });
}

/**
 * Makes the screens ask the service for their agents again. No event tells of a change that another
 * device has made.
 */
export function requestAgentPoll(): void {
  bus.publish({ type: 'event', event: 'agent.look', payload: {} });
}
