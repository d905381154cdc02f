import { expect, test, vi } from 'vitest';
import { createDesktopUpdate } from '@/desktop/update/desktopUpdate';
import type {
  DesktopControlBridge,
  DesktopUpdateState,
  DesktopUpdatesFacet,
} from '@/platform/desktopHost/bridge';

const at = (status: DesktopUpdateState['status']) => ({ status, currentVersion: '1.0.0' });
const ok = async <Value>(value: Value) => ({ ok: true as const, value });
const refused = async () => ({
  ok: false as const,
  error: { code: 'X', message: 'no disk space', retryable: true },
});

function open(change: Partial<DesktopUpdatesFacet> = {}) {
  let report = (_: { value: DesktopUpdateState }) => {};
  const updates: DesktopUpdatesFacet = {
    getState: () => ok(at('available')),
    check: vi.fn(() => ok(at('available'))),
    download: () => ok(at('downloaded')),
    installNow: refused,
    installOnQuit: () => ok(null),
    subscribe(listener) {
      report = listener;
      return () => {};
    },
    ...change,
  };
  const update = createDesktopUpdate({ updates } as DesktopControlBridge);
  update.start();
  return { update, updates, report: (state: DesktopUpdateState) => report({ value: state }) };
}

test('a late first answer does not replace a newer state of the host', async () => {
  const { update, report } = open();
  report(at('downloading'));
  await Promise.resolve();
  await new Promise((resolve) => setTimeout(resolve));
  expect(update.getState().state?.status).toBe('downloading');
});

test('only one step runs at a time; after a failure, the state has the reason and the step to repeat', async () => {
  let end = (_: Awaited<ReturnType<typeof refused>>) => {};
  const { update, updates, report } = open({
    download: () => new Promise((resolve) => (end = resolve)),
  });
  const download = update.download();
  expect(await update.check()).toBeNull();
  expect(updates.check).not.toHaveBeenCalled();
  end(await refused());
  await expect(download).rejects.toThrow('no disk space');
  expect(update.getState()).toMatchObject({
    state: { status: 'error', message: 'no disk space' },
    operation: null,
    retryOperation: 'download',
  });
  report(at('available'));
  expect(update.getState()).toMatchObject({ state: at('available'), appVersion: '1.0.0' });
});

test('if the host can’t update the app, no update is offered', async () => {
  const update = createDesktopUpdate({} as DesktopControlBridge);
  update.start();
  expect([update.available, await update.download()]).toEqual([false, null]);
});
