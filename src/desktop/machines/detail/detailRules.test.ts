/*
 * Checks, case by case, what a machine's page shows for a given state of the list, and whether
 * this window can start the upgrade of the machine's client.
 */
import { expect, test } from 'vitest';
import type { DesktopControlStatus } from '@/platform/desktopHost/bridge';
import {
  resolveDesktopMachineDetailSurface,
  resolveDesktopMachineUpdateOwner,
} from './detailRules';

// "forbidden" wins even over a machine that was found, while "offline" merely adds a notice to it.
// Without a machine, a list that has loaded means that it is missing, whether the list is empty or
// not.
test.each([
  [true, 'forbidden', { kind: 'forbidden' }],
  [true, 'offline', { kind: 'content', notice: 'offline' }],
  [true, 'initial-loading', { kind: 'content', notice: null }],
  [false, 'initial-loading', { kind: 'loading' }],
  [false, 'error', { kind: 'error' }],
  [false, 'ready', { kind: 'missing' }],
  [false, 'empty', { kind: 'missing' }],
] as const)('machine found: %s; state of the list: "%s"', (isFound, list, surface) => {
  expect(resolveDesktopMachineDetailSurface(isFound, list)).toEqual(surface);
});

/**
 * Describes this computer as machine `m1`, and each case below overrides some of the fields.
 */
const here = { machineId: 'm1', running: true, stale: false, launcher: 'global-cli' };

test.each([
  ['an unknown computer', { machineId: undefined }, 'unknown'],
  ['another machine', { machineId: 'm2' }, 'cli'],
  ["the user's own client", {}, 'cli'],
  ['an old client of the app', { launcher: 'desktop-managed' }, 'unknown'],
  ['a stopped client', { running: false, launcher: 'unknown' }, 'cli'],
])('whether this window can upgrade the client of %s', (_, fields, owner) => {
  const status = { ...here, ...fields } as DesktopControlStatus;
  // Counts only if the client is stopped: the last case has the launcher "unknown", yet gives
  // "cli" because of this source.
  const source = { kind: 'global-cli' };
  expect(resolveDesktopMachineUpdateOwner({ machineId: 'm1', status, source })).toBe(owner);
});
