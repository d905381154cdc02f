import { afterEach, expect, test, vi } from 'vitest';
import { hostAccountRuntime } from '@/desktop/bridge/hostAccountRuntime';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { serveAccountBy } from '@/sync/account/accountRuntime';
import { desktopToolCalls } from './desktopToolCalls';

const signIn = (id: string) => useAuthStore.setState({ user: { id, name: id } });

afterEach(() => void vi.unstubAllGlobals());

test('if the account changes during an import, the session is not shown, and nothing more is sent to the host', async () => {
  const command = vi.fn(async () => {
    signIn('next');
    return { ok: true, value: null };
  });
  const sync = { command, getState: vi.fn(), subscribe: vi.fn() };
  vi.stubGlobal('vantorelDesktop', { sync });
  signIn('first');
  serveAccountBy(hostAccountRuntime);
  const calls = desktopToolCalls('m1');
  const session = { id: 's1', userId: 'first', machineId: 'm1' } as Session;

  await expect(calls.keepSession(session)).rejects.toThrow('Account changed');
  await expect(calls.keepSession(session)).rejects.toThrow('Account changed');
  expect(command).toHaveBeenCalledOnce();
  expect(useSessionsStore.getState().sessions).toEqual([]);
});
