import { expect, test, vi } from 'vitest';
import { delay } from '@/model/async/delay';
import { createMachineRefresh } from './machineRefresh';

test('only the latest reload can count as failed, and none after the screen was left', async () => {
  const slow = delay(0);
  const reload = vi.fn(() => slow);
  const machines = createMachineRefresh(reload);
  // The screen comes to the front and is left at once.
  machines.focus()();
  void machines.refresh();
  reload.mockRejectedValueOnce(new Error('offline'));
  await machines.refresh();
  await delay(0);
  expect(machines.getState().failed).toBe(true);

  await machines.refresh();
  reload.mockRejectedValueOnce(new Error('offline'));
  machines.focus()();
  await delay(0);
  expect(machines.getState().failed).toBe(false);
});
