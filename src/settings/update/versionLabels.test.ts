import { expect, test } from 'vitest';
import { formatAppVersionLabel, getOtaUpdateVersionLabel } from './versionLabels';

test.each([
  ['1.4.0', '7', '', 'v1.4.0 / OTA v1.4.7'],
  ['1.4.0', 'hotfix', '', 'v1.4.0 / OTA v1.4.0-hotfix'],
  ['1.4', '7', '', 'v1.4 / OTA v1.4-7'],
  ['1.4.0-hotfix', 'hotfix', '', 'v1.4.0-hotfix / OTA v1.4.0-hotfix'],
  ['v1.4.0', ' ', '', 'v1.4.0'],
  ['', '7', '', '—'],
  ['1.4.0', '7', '2.3.1', 'v2.3.1'],
])(
  '%j with update %j and delivery %j is %s',
  (shellVersion, otaVersionSuffix, deliveryVersion, label) => {
    expect(formatAppVersionLabel({ shellVersion, otaVersionSuffix, deliveryVersion })).toBe(label);
  },
);

test('an update has a label only when it has its own version', () => {
  expect(getOtaUpdateVersionLabel({ shellVersion: '1.4.0', otaVersionSuffix: '' })).toBeNull();
  expect(getOtaUpdateVersionLabel({ otaVersionSuffix: 'fix' })).toMatch(
    /^(v[\d.]+) \/ OTA \1-fix$/,
  );
});
