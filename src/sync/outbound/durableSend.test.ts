import { describe, expect, it } from 'vitest';
import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { CODEX_DESKTOP_SEND_UNAVAILABLE, personalSyncIdentity } from '@/model/session/sessionSync';
import {
  MessageStatusRefusedError,
  requestChatAbort,
  requestDurableMessageStatus,
  requireDurableSendAck,
  sendWithDurableRecovery,
} from './durableSend';

const IDENTITY = { ...personalSyncIdentity('daemon'), sessionId: 's', clientMessageId: 'c' };
const ACK = {
  ...IDENTITY,
  messageId: 'm',
  deliveryState: 'committed',
  bodyRevision: 4,
  committedAt: '2026-01-01T00:00:00.000Z',
};
const ENQUEUE: RelayRequestFrame<'chat.enqueue'> = {
  type: 'req',
  method: 'chat.enqueue',
  params: { text: 'hi' },
};

const ok = (payload: unknown): RelayResponseFrame => ({ type: 'res', id: '1', ok: true, payload });
const refusal = (error?: string): RelayResponseFrame => ({
  type: 'res',
  id: '1',
  ok: false,
  error,
});
const TIME_OUT = new Error('timed out');
const FOUND = ok({ ...ACK, state: 'committed' });
const NOT_FOUND = ok({ ...IDENTITY, state: 'not_found' });

type Answer = RelayResponseFrame | Error | undefined;

function machineThatAnswers(answers: Answer[]) {
  const asked: RelayRequestFrame[] = [];
  const send = async (frame: RelayRequestFrame) => {
    const answer = answers[asked.push(frame) - 1];
    if (answer instanceof Error) throw answer;
    return answer;
  };
  return { asked, send };
}

it.each([
  { sessionId: 'other' },
  { clientMessageId: 'other' },
  { daemonInstallationId: 'other' },
  { protocolVersion: '2' },
  { dataEpoch: 1 },
  { messageId: '' },
  { deliveryState: 'sending' },
  { bodyRevision: 0 },
  { bodyRevision: 1.5 },
  { committedAt: 'soon' },
  { committedAt: 2026 },
])('refuses an acknowledgement with %o', (wrong) => {
  expect(() => requireDurableSendAck(ok({ ...ACK, ...wrong }), IDENTITY)).toThrow(
    'Invalid daemon durable ACK',
  );
});

describe('a durable send', () => {
  const STATUS = { type: 'req', method: 'session.message.status', params: IDENTITY };

  // The answers to the requests, in this order: the message, its status, the message again. The test fails if
  // there are more or fewer requests.
  it.each<[string, Answer[], string]>([
    ['is acknowledged', [ok(ACK)], 'acknowledged by the send'],
    ['finds a message whose answer was lost', [TIME_OUT, FOUND], 'acknowledged by the status'],
    ['checks after a refusal', [refusal('busy'), FOUND], 'acknowledged by the status'],
    ['repeats what never arrived', [undefined, NOT_FOUND, ok(ACK)], 'acknowledged by the send'],
    ['repeats only once', [TIME_OUT, NOT_FOUND, TIME_OUT], 'Error: timed out'],
    ['is refused', [refusal('a'), NOT_FOUND, refusal('b')], 'ChatSendRejectedError: b'],
    [
      'is refused without a reason',
      [refusal(), NOT_FOUND, refusal()],
      'ChatSendRejectedError: Chat send failed',
    ],
    [
      'does not check if a desktop agent cannot accept messages',
      [refusal(CODEX_DESKTOP_SEND_UNAVAILABLE)],
      `ChatSendRejectedError: ${CODEX_DESKTOP_SEND_UNAVAILABLE}`,
    ],
    ['fails after an empty answer', [ok(undefined)], 'Error: Invalid daemon durable ACK'],
    ['does not repeat in doubt', [TIME_OUT, refusal()], 'Error: Message status unavailable'],
    [
      'does not repeat because another message is unknown',
      [TIME_OUT, ok({ ...IDENTITY, clientMessageId: 'other', state: 'not_found' })],
      'Error: Invalid daemon durable ACK',
    ],
    [
      'refuses a status that contradicts itself',
      [TIME_OUT, ok({ ...ACK, state: 'executing' })],
      'Error: Invalid daemon message status',
    ],
  ])('%s', async (_name, answers, expected) => {
    const { asked, send } = machineThatAnswers(answers);
    const outcome = await sendWithDurableRecovery(send, ENQUEUE, IDENTITY).then((result) => {
      expect(result.ack).toMatchObject(ACK);
      return `acknowledged by the ${result.response ? 'send' : 'status'}`;
    }, String);
    expect(outcome).toBe(expected);
    expect(asked).toEqual([ENQUEUE, STATUS, ENQUEUE].slice(0, answers.length));
  });
});

it.each([
  ['unknown session', true],
  ['machine_offline', false],
  ['Request timeout', false],
  ['Connection reset by peer', false],
])(
  '"%s" in answer to the question for a status comes from the machine: %s',
  async (text, isFromMachine) => {
    const { send } = machineThatAnswers([refusal(text)]);
    const error = await requestDurableMessageStatus(send, IDENTITY).catch((error) => error);
    expect(error instanceof MessageStatusRefusedError).toBe(isFromMachine);
  },
);

it('stopping an agent fails unless the machine confirms it', async () => {
  const { asked, send } = machineThatAnswers([ok({}), refusal('no run'), refusal(''), undefined]);
  const params = { ...IDENTITY, agentType: 'a', agentSessionId: null, workDir: '/w' };
  await requestChatAbort(send, params);
  expect(asked).toEqual([{ type: 'req', method: 'chat.abort', params }]);
  await expect(requestChatAbort(send, params)).rejects.toThrow('no run');
  await expect(requestChatAbort(send, params)).rejects.toThrow('Agent stop was not acknowledged');
  await expect(requestChatAbort(send, params)).rejects.toThrow('Agent stop was not acknowledged');
});
