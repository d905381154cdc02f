import { expect, it } from 'vitest';
import { NoAnswerError } from '@/model/failure/noAnswer';
import { UnsentError } from '@/model/machine/machineAnswer';
import { ApiError } from '@/service/http/apiError';
import { SessionUnavailableError } from '@/sync/account/localSessionDraft';
import {
  ChatSendRejectedError,
  classifyChatSendError,
  shouldRestoreComposerAfterSendError,
} from './chatSendErrors';

it.each([
  [new ChatSendRejectedError('network timeout in the agent'), true],
  [new SessionUnavailableError('Session was deleted'), true],
  [new ApiError(403, ''), true],
  [new ApiError(401, 'Session expired'), false],
  [new TypeError("Cannot read properties of undefined (reading 'id')"), true],
  [new ApiError(503, ''), false],
  [new ApiError(429, ''), false],
  [new NoAnswerError('fetch failed: 网络连接已中断。'), false],
  [new UnsentError('Not connected'), false],
  [new Error('database is locked'), false],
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
