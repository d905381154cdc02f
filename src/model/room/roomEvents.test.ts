import { afterEach, expect, it, vi } from 'vitest';
import { publishAgentRefreshEvent, subscribeAgentRefresh } from '@/model/agent/agentEvents';
import type { RelayEventFrame } from '@/model/relay/relayFrame';
import {
  publishRoomRelayEvent,
  publishRoomSyncRequest,
  subscribeRoomEvents,
} from '@/model/room/roomEvents';

const unsubscribe: (() => void)[] = [];

afterEach(() => {
  for (const stop of unsubscribe.splice(0)) stop();
  vi.restoreAllMocks();
});

function listen() {
  const room = vi.fn();
  const agent = vi.fn();
  unsubscribe.push(subscribeRoomEvents(room), subscribeAgentRefresh(agent));
  return { room, agent };
}

function frame(event: string, payload?: Record<string, unknown>): RelayEventFrame {
  return { type: 'event', event, payload };
}

it('publishes a change of membership on both buses: for rooms the payload, for agents the frame', () => {
  const { room, agent } = listen();
  const change = frame('room.membership.updated', {
    event: 'room.membership.updated',
    roomId: 'r1',
    entityId: 'x',
  });
  expect(publishRoomRelayEvent(change)).toBe(true);
  expect(publishAgentRefreshEvent(change)).toBe(true);
  expect(room.mock.calls).toEqual([[change.payload]]);
  expect(agent.mock.calls[0]?.[0]).toBe(change);
});

it.each([
  frame('session.update', { event: 'session.update', roomId: 'r1' }),
  frame('room.updated'),
  frame('room.updated', { event: 'room.updated' }),
  frame('room.updated', { event: 'room.updated', roomId: '' }),
  frame('room.updated', { event: 'room.created', roomId: 'r1' }),
])('does not publish a frame that is not a room event: %j', (event) => {
  const { room, agent } = listen();
  expect(publishRoomRelayEvent(event)).toBe(false);
  expect(publishAgentRefreshEvent(event)).toBe(false);
  expect(room).not.toHaveBeenCalled();
  expect(agent).not.toHaveBeenCalled();
});

it('calls every listener even if one of them throws', () => {
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {});
  const failure = new Error('broken screen');
  const fail = () => {
    throw failure;
  };
  unsubscribe.push(subscribeRoomEvents(fail), subscribeAgentRefresh(fail));
  const { room, agent } = listen();

  publishRoomSyncRequest('tab-focused');
  expect(publishAgentRefreshEvent(frame('machine.removed', { machineId: 'm1' }))).toBe(true);
  expect(room).toHaveBeenCalledOnce();
  expect(agent).toHaveBeenCalledOnce();
  expect(reported.mock.calls.map((call) => call[1])).toEqual([failure, failure]);
});

it('does not call a listener that another listener has just removed', () => {
  const removed = vi.fn();
  let remove = () => {};
  unsubscribe.push(subscribeRoomEvents(() => remove()));
  remove = subscribeRoomEvents(removed);
  publishRoomSyncRequest('relay-reconnect');
  expect(removed).not.toHaveBeenCalled();
});
