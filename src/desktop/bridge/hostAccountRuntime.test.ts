import { expect, test, vi } from 'vitest';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { hostAccountRuntime } from '@/desktop/bridge/hostAccountRuntime';
import { DesktopHostError } from '@/platform/desktopHost/call';

test.each([
  ['NOT_FOUND', 'done', 1],
  ['NETWORK_UNAVAILABLE', 'failed', 0],
])('after the refusal %s, the deletion of a project is %s', async (code, outcome, syncs) => {
  const failure = new DesktopHostError(code, 'project_not_found');
  vi.spyOn(desktopAccountActions, 'deleteProject').mockRejectedValue(failure);
  const reconcile = vi.spyOn(desktopAccountActions, 'reconcile').mockResolvedValue(undefined);
  const deletion = hostAccountRuntime.deleteProject('p1').then(
    () => 'done',
    () => 'failed',
  );
  expect(await deletion).toBe(outcome);
  expect(reconcile).toHaveBeenCalledTimes(syncs);
  vi.restoreAllMocks();
});
