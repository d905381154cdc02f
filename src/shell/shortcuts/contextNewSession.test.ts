import { expect, test, vi } from 'vitest';
import type { Session } from '@/model/session/session';
import { handleContextNewSessionShortcut } from '@/shell/shortcuts/contextNewSession';

const place = { machineId: 'm', agentType: 'codex', workDir: '/w' };
const sessions = [
  { ...place, id: 'a b', machineName: 'Desk', workDir: ' /w ', modelId: ' large ' },
  { ...place, id: 'no-model' },
] as Session[];

const contextAt = (pathname: string) => ({
  pathname,
  sessions,
  hasOpenModal: false,
  desktopControlSurface: false,
  createSession: vi.fn(async () => ({ id: 'new', machineName: ' ' }) as Session),
  openFullFlow: vi.fn(),
  upsertSession: vi.fn(),
  navigateToSession: vi.fn(),
});

test.each(['/chat/a%20b/preview', '/elsewhere/a b'])(
  'at %s a session like the current one is created',
  async (path) => {
    const context = contextAt(path);
    await handleContextNewSessionShortcut(context);
    expect(context.createSession).toHaveBeenCalledWith({ ...place, modelId: 'large' });
    expect(context.upsertSession).toHaveBeenCalledWith({ id: 'new', machineName: 'Desk' });
    expect(context.navigateToSession).toHaveBeenCalledWith('new');
  },
);

test.each([
  ['/chat/no-model', {}, { kind: 'openFullFlow', reason: 'missing-context' }],
  ['/chat/no-model-2', {}, { kind: 'openFullFlow', reason: 'no-current-session' }],
  ['/chat/a%20b', { hasOpenModal: true }, { kind: 'blocked-by-modal' }],
  ['/chat/a%20b', { desktopControlSurface: true }, { kind: 'blocked-by-desktop-policy' }],
])('at %s with %j no session is created', async (path, situation, plan) => {
  const context = { ...contextAt(path), ...situation };
  expect(await handleContextNewSessionShortcut(context)).toEqual(plan);
  expect(context.createSession).not.toHaveBeenCalled();
  expect(context.openFullFlow).toHaveBeenCalledTimes(plan.kind === 'openFullFlow' ? 1 : 0);
});

test('a refused session is neither listed nor opened', async () => {
  const context = contextAt('/chat/a%20b');
  context.createSession.mockRejectedValue(new Error('refused'));
  await expect(handleContextNewSessionShortcut(context)).rejects.toThrow('refused');
  expect(context.upsertSession).not.toHaveBeenCalled();
  expect(context.navigateToSession).not.toHaveBeenCalled();
});
