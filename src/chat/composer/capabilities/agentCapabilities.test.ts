/*
 * Tests the picker model behind the capability sheet without any interface. A fake relay returns
 * prepared answers, and the tests compare the picker's state after opening, refreshing and
 * stopping.
 */
import { expect, test, vi } from 'vitest';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import type { MachineRelay } from '@/sync/relay/createUseRelay';
import { createAgentCapabilities } from './agentCapabilities';

const review = { id: 'review', name: 'Review', invocation: '/review', kind: 'skill' };

const answer = (frame: Partial<RelayResponseFrame>): RelayResponseFrame => ({
  type: 'res',
  id: '1',
  ok: true,
  ...frame,
});

/**
 * Returns the `send` mock as well, so that a test can change the next answer or check that nothing
 * was sent.
 */
function pickerOf(agentType = 'claude', state: MachineRelay['state'] = 'connected') {
  const send = vi.fn(async () => answer({ payload: { capabilities: [review] } }));
  const owner = { agentType, machineId: 'desk', workDir: 'C:\\atlas' };
  return { send, picker: createAgentCapabilities(owner, () => ({ state, send })) };
}

// Entries that are null or have nothing but an ID are dropped, and `supported: false` outweighs a
// list that came along. A failure empties the list too: an unknown method gets a message of its
// own, and a failure without a reason gives an empty string, not null.
test.each([
  [{ payload: { capabilities: [null, { id: 'mute' }, review] } }, [review], null],
  [{ payload: { supported: false, capabilities: [review] } }, [], null],
  [{ payload: {} }, [], null],
  [{ ok: false, error: 'Unknown method' }, [], expect.stringMatching('升级')],
  [{ ok: false }, [], ''],
])('the answer %j replaces the last list', async (frame, capabilities, failure) => {
  const { picker, send } = pickerOf();
  await picker.open();
  send.mockResolvedValue(answer(frame));
  const refreshing = picker.refresh();
  // Checked before the answer is awaited: the old list must stay while the new one loads.
  expect(picker.getState()).toMatchObject({ loading: true, capabilities: [review] });
  await refreshing;
  expect(picker.getState()).toEqual({ visible: true, loading: false, capabilities, failure });
});

test('an answer that comes after the agent, machine or directory has changed is dropped', async () => {
  const { picker } = pickerOf();
  const opening = picker.open();
  // Stops while the request is still open, so the answer arrives afterwards and must leave the
  // list empty.
  picker.stop();
  await opening;
  expect(picker.getState()).toMatchObject({ loading: false, capabilities: [] });
});

// Each case breaks one condition: the first has another agent on a connected machine, the second
// the usual agent on a machine that isn't connected yet.
test.each([
  ['acp:scribe', 'connected'],
  ['claude', 'connecting'],
] as const)(
  'requests nothing for the agent "%s" while the machine is "%s"',
  async (agentType, state) => {
    const { picker, send } = pickerOf(agentType, state);
    await picker.open();
    expect(send).not.toHaveBeenCalled();
  },
);
