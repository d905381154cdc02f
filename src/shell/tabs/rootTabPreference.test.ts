import { expect, test, vi } from 'vitest';

const KEY = 'vantorel:lastMobileRootTabByAccount';

async function startWith(stored: string) {
  vi.resetModules();
  const { getItem, setItem } = await import('@/platform/keyValue');
  await setItem(KEY, stored);
  const onDisk = async () => JSON.parse((await getItem(KEY)) ?? '');
  return { ...(await import('@/shell/tabs/rootTabPreference')), onDisk };
}

test.each([
  ['{"a":"agents","b":"nowhere"}', ['agents', 'rooms']],
  ['{"a":', ['rooms', 'rooms']],
])('with %s stored, two accounts open on %j', async (stored, tabs) => {
  const app = await startWith(stored);
  await app.hydrateMobileRootTabPreference();
  expect(['a', 'b'].map(app.getPreferredMobileRootTab)).toEqual(tabs);
});

test('a tab that is remembered before the stored tabs are loaded is added to them', async () => {
  const app = await startWith('{"a":"agents","b":"settings"}');
  app.rememberMobileRootTab('a', 'projects');
  await app.hydrateMobileRootTabPreference();

  expect(['a', 'b'].map(app.getPreferredMobileRootTab)).toEqual(['projects', 'settings']);
  await expect.poll(app.onDisk).toEqual({ a: 'projects', b: 'settings' });
});
