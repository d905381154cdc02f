import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { createEventBus } from '@/model/screen/eventBus';

/** Something after which agent lists and details may be out of date, most often a relay frame. */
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

/** Has the screens ask for their agents anew: nobody tells what another device has done to them. */
export function requestAgentLook(): void {
  bus.publish({ type: 'event', event: 'agent.look', payload: {} });
}
