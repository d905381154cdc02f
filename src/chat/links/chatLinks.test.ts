import { expect, test, vi } from 'vitest';
import type { ChatMessage } from '@/model/message/chatMessage';
import type { Session } from '@/model/session/session';
import { createInstallPrompt, type InstallPromptConditions } from './installPrompt';
import { openWorkerSession } from './openWorkerSession';

const conversation = {
  sessionId: 's',
  messages: [],
  loading: false,
  sessionLoadFailed: false,
};
const ready: InstallPromptConditions = {
  installAgent: 'codex',
  session: { id: 's' },
  readOnly: false,
  isDictating: false,
  hasDraft: false,
  conversation,
};

function installPrompt() {
  const ports = { write: vi.fn(), dropParameter: vi.fn() };
  return { ...ports, update: createInstallPrompt(ports) };
}

test.each<[string, Partial<InstallPromptConditions>]>([
  ['another agent', { installAgent: 'pi' }],
  ['a session that is only viewed', { readOnly: true }],
  ['a dictation', { isDictating: true }],
  ['a history that loads', { conversation: { ...conversation, loading: true } }],
  ['a history that failed', { conversation: { ...conversation, sessionLoadFailed: true } }],
  ['the history of another chat', { conversation: { ...conversation, sessionId: null } }],
])('the install prompt waits because of %s, and is then written once', (_, hindrance) => {
  const { update, write, dropParameter } = installPrompt();
  update({ ...ready, ...hindrance });
  expect(dropParameter).not.toHaveBeenCalled();
  update(ready);
  update(ready);
  expect(write.mock.calls).toEqual([[expect.stringContaining('`codex`')]]);
  expect(dropParameter).toHaveBeenCalledOnce();
});

test.each<Partial<InstallPromptConditions>>([
  { hasDraft: true },
  { conversation: { ...conversation, messages: [{ role: 'user' } as ChatMessage] } },
  { session: { id: 's', lastUserMessageAt: '2026-01-01T00:00:00Z' } },
])('a conversation or draft that has begun gets no install prompt: %#', (used) => {
  const { update, write, dropParameter } = installPrompt();
  update({ ...ready, ...used });
  expect(write).not.toHaveBeenCalled();
  expect(dropParameter).toHaveBeenCalledOnce();
});

const session = { id: 's', userId: 'me', machineId: 'm', workDir: '/p' } as Session;
const worker = { ...session, id: 'sess_worker_1' };

test.each([
  ['of this project', async () => worker, ['kept', 'sess_worker_1']],
  ['on another machine', async () => ({ ...worker, machineId: 'other' }), ['unavailable']],
  ['that cannot be fetched', () => Promise.reject(new Error('404')), ['unavailable']],
])('the link to a worker %s', async (_, getSession, expected) => {
  const steps: string[] = [];
  await openWorkerSession(worker.id, {
    session,
    userId: 'me',
    getSession,
    persistSession: async () => void steps.push('kept'),
    open: ({ id }) => steps.push(id),
    onUnavailable: () => steps.push('unavailable'),
  });
  expect(steps).toEqual(expected);
});
