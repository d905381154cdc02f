/*
 * Checks how the state of the account's runtime and the answer of the service decide what the list
 * of machines shows. The first test varies the runtime while the service has answered, and also
 * counts the machines that remain visible. The second keeps the runtime healthy, leaves the list
 * empty and varies the answer.
 */
import { expect, test } from 'vitest';
import {
  DesktopAccountRuntimeError,
  type DesktopAccountRuntimeState,
} from '@/desktop/bridge/desktopAccountRuntime';
import type { DesktopAccountStatus } from '@/desktop/bridge/readAccountSync';
import { DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT } from '@/model/relay/relayConnectivity';
import { aMachine } from '@/projects/testing/accountFixtures';
import { resolveDesktopMachineInventory } from './machineInventory';

/**
 * The message is left blank because the cases differ by their code.
 */
const failure = (code: string) => new DesktopAccountRuntimeError(code, '');
const status = (phase: DesktopAccountStatus['phase'], fields = {}): DesktopAccountStatus => ({
  phase,
  remoteResolved: false,
  connectivity: null,
  ...fields,
});
/**
 * The same phase as "an app that is too old" below, but with a reason. That reason makes the list
 * "forbidden" and hides its machines, while the plain phase gives an "error" and keeps them.
 */
const blocked = status('blocked', {
  connectivity: { ...DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT, reason: 'permission_revoked' },
});

// The columns are the changed fields of the runtime, the expected surface, the number of machines
// left and whether the service is cut off. Data of another account and a refusal leave 0 machines.
// Trouble with the connection leaves the 1 that is known, and so does a runtime without an account
// whose start failed.
test.each<[string, Partial<DesktopAccountRuntimeState>, string, number, isCutOff?: boolean]>([
  ['the data of another account', { accountId: 'other' }, 'initial-loading', 0],
  [
    'a first start that failed',
    { accountId: null, bootstrapped: false, error: failure('NETWORK') },
    'error',
    1,
  ],
  [
    'a first start that was refused',
    { accountId: null, bootstrapped: false, error: failure('FORBIDDEN') },
    'forbidden',
    0,
  ],
  ['a runtime that is still starting', { bootstrapped: false }, 'initial-loading', 1],
  ['a revoked permission', { status: blocked }, 'forbidden', 0],
  ['an app that is too old', { status: status('blocked') }, 'error', 1],
  ['no network', { status: status('offline') }, 'offline', 1],
  ['an unreachable service', { status: status('connecting') }, 'error', 1, true],
  ['a working connection', {}, 'ready', 1],
])('list of machines with %s', (_, runtime, surface, count, isCutOff = false) => {
  // The defaults describe a working connection for the account `me`, so a case departs from it
  // just by its own fields.
  const inventory = resolveDesktopMachineInventory({
    accountId: 'me',
    machines: [aMachine('X')],
    answer: 'answered',
    isCutOff,
    runtime: {
      revision: 1,
      accountId: 'me',
      status: status('ready'),
      bootstrapped: true,
      error: null,
      ...runtime,
    },
  });
  expect([inventory.surface, inventory.machines.length]).toEqual([surface, count]);
});

// All four lists have no machines and the same healthy runtime, so the answer alone makes the
// difference. Waiting must not look like an empty account, and neither must a failure.
test('the list counts as empty only after the service has answered', () => {
  const runtime = { revision: 1, accountId: 'me', bootstrapped: true, error: null };
  const surfaces = (['awaited', 'failed', 'refused', 'answered'] as const).map(
    (answer) =>
      resolveDesktopMachineInventory({
        accountId: 'me',
        machines: [],
        answer,
        isCutOff: false,
        runtime: { ...runtime, status: status('ready') },
      }).surface,
  );
  expect(surfaces).toEqual(['initial-loading', 'error', 'forbidden', 'empty']);
});
