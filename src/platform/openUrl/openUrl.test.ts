import { expect, test, vi } from 'vitest';
import { openUrl } from '.';

const url = 'https://a.example/b';

test.each([
  ['without a host', 1, undefined],
  ['with a host that opens no links', 1, {}],
  ['with a host that opens the link', 0, { openExternal: async () => ({ ok: true }) }],
  ['with a host that refuses', 1, { openExternal: async () => ({ ok: false }) }],
  ['with a host that fails', 1, { openExternal: () => Promise.reject(new Error('gone')) }],
])('%s, a link opens %i tabs', async (_, tabs, app) => {
  const open = vi.fn();
  vi.stubGlobal('window', { open });
  vi.stubGlobal('vantorelDesktop', app && { control: { app } });
  await openUrl(url);
  expect(open.mock.calls).toEqual(Array(tabs).fill([url, '_blank', 'noopener,noreferrer']));
});
