import { expect, test, vi } from 'vitest';

test('a test file can spy on a module that the file before has replaced', async () => {
  vi.doMock('@/platform/appState', () => ({ getAppActivity: () => 'background' }));
  await import('@/platform/appState');

  vi.resetModules();
  await import('./freshTestFile');
  vi.doMock('@/platform/appState', { spy: true });
  const { getAppActivity } = await import('@/platform/appState');
  expect(getAppActivity()).toBe('active');
  expect(getAppActivity).toHaveBeenCalledOnce();
});
