import { expect, test, vi } from 'vitest';
import type { AuthUser } from '@/model/account/authUser';

const KEYS = ['vantorel:lastLaunch', 'vantorel:recentLaunchModels'];

/** Loads the module with these two texts in the key-value store. */
async function start(texts: (string | null)[] = []) {
  vi.resetModules();
  const { getItem, setItem } = await import('@/platform/keyValue');
  await Promise.all(KEYS.map((key, index) => setItem(key, texts[index] ?? 'not JSON')));
  const memory = await import('./launchMemory');
  await memory.hydrateLaunchStorage();
  async function restart() {
    await new Promise((written) => setTimeout(written));
    return start(await Promise.all(KEYS.map((key) => getItem(key))));
  }
  return { ...memory, restart };
}

test('a choice is merged into the last one on its machine, and each agent keeps its model', async () => {
  const first = await start();
  first.saveLastLaunch('desk', { agentType: 'claude', modelId: 'm1' });
  first.saveLastLaunch('desk', { agentType: 'codex', workDir: '/p' });
  first.saveLastLaunch('studio', { agentType: 'codex', modelId: 'm2' });
  first.saveLastLaunch('studio', { agentType: 'codex', modelId: undefined });
  const memory = await first.restart();
  expect(memory.getLastLaunch('desk')).toEqual({
    agentType: 'codex',
    workDir: '/p',
    modelId: 'm1',
    modelPreferences: { claude: 'm1' },
  });
  expect(memory.getLastLaunch('studio')?.modelId).toBeUndefined();
  expect(memory.getLastPreferredModel('studio', 'codex')).toBe('m2');
  memory.saveLastLaunch('studio', { agentType: 'codex', modelId: null });
  expect(memory.getLastPreferredModel('studio', 'codex')).toBeNull();
});

test('a directory is suggested only to the account that has chosen it', async () => {
  const first = await start();
  const { useAuthStore } = await import('@/service/sign-in/authStore');
  useAuthStore.setState({ user: { id: 'ann' } as AuthUser });
  first.saveLastLaunch('desk', { workDir: '/home/ann' });
  first.saveLastLaunch('desk', { agentType: 'codex' });
  const memory = await first.restart();
  const suggestion = async (id: string) => {
    const store = (await import('@/service/sign-in/authStore')).useAuthStore;
    store.setState({ user: { id } as AuthUser });
    return memory.getLastWorkDir('desk');
  };
  expect([await suggestion('ben'), await suggestion('ann')]).toEqual(['~', '/home/ann']);
});

test('the three newest models are kept, and never the default one', async () => {
  const first = await start();
  for (const id of ['x', 'y', 'z', 'w', 'd']) first.recordRecentLaunchModel('codex', id, 'd');
  const memory = await first.restart();
  expect(memory.getRecentLaunchModels('codex')).toEqual(['w', 'z', 'y']);
  expect(memory.getRecentLaunchModels('codex', ['y', 'w'])).toEqual(['w', 'y']);
  expect(memory.getRecentLaunchModels('codex', [])).toEqual([]);
  expect(memory.recordRecentLaunchModel('codex', 'y', 'd')).toEqual(['y', 'w', 'z']);
  expect(memory.recordRecentLaunchModel('codex', 'w', 'w')).toEqual(['y', 'z']);
});

test('a stored value of the wrong type is left out, and the others are kept', async () => {
  const memory = await start([
    JSON.stringify({ desk: { agentType: 'codex', workDir: 7, modelPreferences: 'x' }, old: 1 }),
    JSON.stringify({ codex: ['a', 1, 'b', 'c', 'd'], claude: 'a' }),
  ]);
  expect(memory.getLastLaunch('desk')).toEqual({ agentType: 'codex', modelPreferences: {} });
  expect(memory.getLastLaunch('old')).toBeNull();
  expect(memory.getRecentLaunchModels('codex')).toEqual(['a', 'b', 'c']);
  expect(memory.getRecentLaunchModels('claude')).toEqual([]);
});
