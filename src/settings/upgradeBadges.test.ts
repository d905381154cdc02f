import { expect, test } from 'vitest';
import { offersNewerInstaller } from '@/settings/nativeRelease';
import { hasMachineCliUpgradeBadge } from '@/settings/upgradeBadges';

test.each([
  [' ', '9.0.0', false],
  ['0.2.74', null, true],
  ['0.10.0', null, false],
  ['dev', null, true],
  ['1.2.3-beta.1', '1.2.3', false],
  ['1.4.0', '1.3.9', false],
  ['v1.9.0', '1.10.0', true],
])('a machine on "%s" while %s is the latest: upgrade %s', (cliVersion, latest, due) => {
  expect(hasMachineCliUpgradeBadge([{ cliVersion }], latest)).toBe(due);
});

test.each([
  [{ version: '1.10.0', platforms: { android: {} } }, true],
  [{ version: '2.0.0', platforms: { android: { version: 'v1.9' } } }, false],
  [{ version: '2.0.0', platforms: {} }, false],
  [{ version: '2.0.0-beta', platforms: { android: {} } }, false],
])('the app on 1.9.0 with the release %j: upgrade %s', (release, due) => {
  expect(offersNewerInstaller(release, '1.9.0')).toBe(due);
});
