/*
 * Checks that overlapping refreshes ask the machine once and report one outcome, which depends on
 * whether the machine or else the service answers.
 */
import { expect, test, vi } from 'vitest';
import type { ChatSession } from '@/chat/session/chatSession';
import { createSessionRefresh } from './sessionRefresh';

const chat = { getState: () => ({ session: { id: 's' } }) } as ChatSession;

const works = async () => {};
const fails = () => Promise.reject(new Error('timeout'));

// In the first row `reconcile` fails, which shows that the machine's answer is enough for success.
test.each([
  ['answers', works, fails, 'refresh_session_success'],
  ['does not answer', fails, works, 'refresh_session_cloud_success'],
  ['and the service do not answer', fails, fails, 'refresh_session_failed'],
])('two clicks while the machine %s cause one refresh', async (_, ask, reconcile, outcome) => {
  const refreshSession = vi.fn(ask);
  const showOutcome = vi.fn();
  const refresh = createSessionRefresh(chat, { refreshSession, reconcile, showOutcome });
  // The second call starts before the first has settled.
  await Promise.all([refresh(), refresh()]);
  expect(refreshSession).toHaveBeenCalledOnce();
  expect(showOutcome.mock.calls).toEqual([[outcome]]);
});
