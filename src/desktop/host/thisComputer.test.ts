import { expect, test } from 'vitest';
import { resolveDesktopMachineUpdateOwner } from '@/desktop/machines/detail/detailRules';
import { thisComputer } from './thisComputer';

test('a page in a browser can upgrade the client of every machine', async () => {
  const { status, connectorSource: source } = await thisComputer.getState();
  expect(resolveDesktopMachineUpdateOwner({ machineId: 'm1', status, source })).toBe('cli');
});
