import { expect, test, vi } from 'vitest';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { hostAccountRuntime } from '@/desktop/bridge/hostAccountRuntime';
import { DesktopHostError } from '@/platform/desktopHost/call';

test.each([
  ['NOT_FOUND', 'done', 1],
  ['NETWORK_UNAVAILABLE', 'failed', 0],
])('a deletion of a project that the host answers with %s is %s', async (code, outcome, looks) => {
  const failure = new DesktopHostError(code, 'project_not_found');
  vi.spyOn(desktopAccountActions, 'deleteProject').mockRejectedValue(failure);
  const reconcile = vi.spyOn(desktopAccountActions, 'reconcile').mockResolvedValue(undefined);
  const deletion = hostAccountRuntime.deleteProject('p1').then(
    () => 'done',
    () => 'failed',
  );
  expect(await deletion).toBe(outcome);
  expect(reconcile).toHaveBeenCalledTimes(looks);
  vi.restoreAllMocks();
});
