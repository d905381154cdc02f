import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { createEventBus } from '@/model/screen/eventBus';

/**
 * An event after which lists and details of agents may be out of date. Most of them come from the relay.
 */
export type AgentRefreshEvent = RelayEventFrame;

const REFRESHING_EVENTS = new Set([
  'machine.removed',
  'machine.status',
  'room.binding.updated',
  'room.membership.updated',
]);

const bus = createEventBus<AgentRefreshEvent>('agentEvents');

export const subscribeAgentRefresh = bus.subscribe;

/**
 * Passes a relay event on to the screens that show agents. Returns false if the event does not concern
 * agents.
 */
export function publishAgentRefreshEvent(frame: RelayEventFrame): boolean {
  if (!REFRESHING_EVENTS.has(frame.event)) return false;
  bus.publish(frame);
  return true;
}

/** Tells the screens that the agents stored on this device have changed. */
export function publishAgentReplicaRevision(): void {
  bus.publish({ type: 'event', event: 'agent.replica.updated', payload: { agentId: null } });
}

/**
 * Makes the screens load their agents from the service again. This is done regularly, because the service
 * sends no event when another device changes an agent.
 */
export function requestAgentRefresh(): void {
  bus.publish({ type: 'event', event: 'agent.refresh', payload: {} });
}
