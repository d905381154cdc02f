import { expect, test, vi } from 'vitest';
import type { ChatSession } from '@/chat/session/chatSession';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { createSessionRefresh } from './sessionRefresh';

const chat = {
  sessionId: 's',
  getState: () => ({ session: { machineId: 'm', agentType: 'codex', workDir: '/p' } }),
  identity: () => ({}),
} as unknown as ChatSession;

const answer = async (ok: boolean): Promise<RelayResponseFrame> => ({ type: 'res', id: '1', ok });
const silence = () => Promise.reject(new Error('timeout'));

test.each([
  ['answers', () => answer(true), silence, 'refresh_session_success'],
  ['refuses', () => answer(false), async () => {}, 'refresh_session_cloud_success'],
  ['is silent', silence, async () => {}, 'refresh_session_cloud_success'],
  ['and the service are silent', silence, silence, 'refresh_session_failed'],
])('two clicks while the machine %s cause one refresh', async (_, ask, reconcile, outcome) => {
  const requestMachine = vi.fn(ask);
  const showOutcome = vi.fn();
  const refresh = createSessionRefresh(chat, {
    runtime: { requestMachine },
    reconcile,
    showOutcome,
  });
  await Promise.all([refresh(), refresh()]);
  expect(requestMachine).toHaveBeenCalledOnce();
  expect(showOutcome.mock.calls).toEqual([[outcome]]);
});
