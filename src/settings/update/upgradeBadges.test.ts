import { expect, test } from 'vitest';
import { hasMachineCliUpgradeBadge } from './upgradeBadges';

test.each([
  [' ', '9.0.0', false],
  ['0.2.74', null, true],
  ['0.10.0', null, false],
  ['dev', null, true],
  ['1.2.3-beta.1', '1.2.3', false],
  ['1.4.0', '1.3.9', false],
  ['v1.9.0', '1.10.0', true],
])(
  'a machine with version "%s", while "%s" is the latest, has an upgrade badge: %s',
  (cliVersion, latest, due) => {
    expect(hasMachineCliUpgradeBadge([{ cliVersion }], latest)).toBe(due);
  },
);
