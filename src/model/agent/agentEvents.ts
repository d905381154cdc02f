import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { createEventBus } from '@/model/screen/eventBus';

/** A relay frame after which agent lists and details are out of date, or the notice of a local change. */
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
