/*
 * Checks the label and the icon for a table of reported platforms and names.
 */
import { expect, test } from 'vitest';
import { i18n } from '@/i18n/setup';
import { displayDeviceName, platformIconName } from './deviceLooks';

// Names are trimmed, so ' 书房 ' becomes '书房'. A blank name gives way to the platform: ' ' on
// 'Linux' is shown as 'Linux'.
test.each([
  ['iOS', 'Mine', 'iOS App', 'globe'],
  ['android', '', 'Android App', 'phone-portrait'],
  ['web', 'MOBILE thing', 'Mobile Browser', 'globe'],
  ['macos', ' Some Browser ', 'Desktop Browser', 'laptop'],
  ['desktop', 'Windows Desktop', 'Windows Desktop', 'laptop'],
  ['darwin', '', 'Mac Desktop', 'laptop'],
  ['linux', 'Vantorel Desktop', 'Desktop App', 'globe'],
  ['linux', ' 书房 ', '书房', 'globe'],
  ['Linux', ' ', 'Linux', 'globe'],
])('on %s, %j is shown as %s with a %s', (platform, name, label, icon) => {
  expect(displayDeviceName({ platform, name }, i18n.getFixedT('en'))).toBe(label);
  expect(platformIconName(platform)).toBe(`${icon}-outline`);
});
