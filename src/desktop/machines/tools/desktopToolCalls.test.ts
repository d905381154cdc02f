import { afterEach, expect, test, vi } from 'vitest';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { desktopToolCalls } from './desktopToolCalls';

const signIn = (id: string) => useAuthStore.setState({ user: { id, name: id } });

afterEach(() => void vi.unstubAllGlobals());

test('a session whose import ends after the account has changed is neither sent to the host nor shown', async () => {
  const command = vi.fn(async () => {
    signIn('next');
    return { ok: true, value: null };
  });
  const sync = { command, getState: vi.fn(), subscribe: vi.fn() };
  vi.stubGlobal('vantorelDesktop', { sync });
  signIn('first');
  const calls = desktopToolCalls('m1');
  const session = { id: 's1', machineId: 'm1' } as Session;

  await expect(calls.keepSession(session)).rejects.toThrow('Account changed');
  await expect(calls.keepSession(session)).rejects.toThrow('Account changed');
  expect(command).toHaveBeenCalledOnce();
  expect(useSessionsStore.getState().sessions).toEqual([]);
});
