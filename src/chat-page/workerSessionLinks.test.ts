import { expect, it } from 'vitest';
import { canOpenWorkerSession, parseWorkerSessionUrl } from '@/chat-page/workerSessionLinks';

it.each([
  ['  vantorel://session/sess_worker_a%20b ', 'sess_worker_a b'],
  ['vantorel://session/sess_worker_a?x', null],
  ['vantorel://session/sess_worker_a/b', null],
  ['vantorel://session/sess_worker_%E0', null],
  ['vantorel://session/sess_other', null],
  ['https://example.com/sess_worker_a', null],
  [`vantorel://session/${'sess_worker_'.padEnd(257, 'x')}`, null],
])('reads the worker link %s', (url, id) => {
  expect(parseWorkerSessionUrl(url)).toBe(id);
});

it.each([
  ["the user's own worker in the project", {}, {}, true],
  ['a worker on another machine', {}, { machineId: 'other' }, false],
  ['a worker in another folder', {}, { workDir: '/other' }, false],
  ["somebody else's worker", {}, { userId: 'other' }, false],
  ['a worker that the user may not manage', {}, { canManage: false }, false],
  ['a session that is no worker', {}, { id: 'sess_2' }, false],
  ['a worker from a shared session', { userId: 'other', canManage: true }, {}, false],
  ['a worker from a session that the user may not manage', { canManage: false }, {}, false],
])('decides whether a link opens %s', (_name, current, target, allowed) => {
  const session = { id: 'sess_worker_1', userId: 'me', machineId: 'm', workDir: '/app' };
  expect(canOpenWorkerSession({ ...session, ...current }, { ...session, ...target }, 'me')).toBe(
    allowed,
  );
});
