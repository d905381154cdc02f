import { expect, it } from 'vitest';
import {
  ChatSendRejectedError,
  classifyChatSendError,
  shouldRestoreComposerAfterSendError,
} from './chatSendErrors';

it.each([
  [new ChatSendRejectedError('network timeout in the agent'), true],
  [new Error('Invalid daemon durable ACK'), true],
  [new Error('Session was deleted'), true],
  [new Error('socket is busy'), true],
  [new Error('Request req_1 timed out'), false],
  [new Error('Timeout'), false],
  [new Error('Client disconnected'), false],
  [new Error('socket was suddenly closed'), false],
  [new Error('Connection reset by peer'), false],
  ['write EPIPE', false],
])('after %s the text returns to the composer: %s', (error, expected) => {
  expect(shouldRestoreComposerAfterSendError(error)).toBe(expected);
});

it.each([
  ['disconnected', 'out of tokens', 'network'],
  ['connected', 'Network timeout', 'network'],
  ['connected', 'Daemon is gone', 'cli_unreachable'],
  ['connected', 'out of tokens', 'agent_error'],
] as const)('with the relay %s, "%s" is a failure of kind %s', (relayState, message, type) => {
  expect(classifyChatSendError(relayState, new Error(message))).toEqual({ type, message });
});
