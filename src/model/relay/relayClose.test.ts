import { expect, it } from 'vitest';
import { classifyRelayClose } from '@/model/relay/relayClose';

it.each([
  [4001, 'protocol', 'auth_required', false],
  [4411, '', 'permission_revoked', false],
  [4406, 'try again', 'version_unsupported', false],
  [4004, '', 'machine_unavailable', true],
  [1012, '', 'server_unavailable', true],
  [0, 'upgrade', 'transient_transport', true],
  [1000, 'Upgrade the app', 'version_unsupported', false],
  [1000, 'bye', 'unknown', true],
])('a close with code %i and reason %j means %s', (code, text, reason, retryable) => {
  expect(classifyRelayClose(code, text)).toEqual({ reason, retryable });
});
