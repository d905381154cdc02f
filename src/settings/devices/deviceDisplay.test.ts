/*
 * Checks the label and the icon of a device, first for given platforms and names, and then for
 * what `describeDevice` reports at sign-in, so that both ends agree on the names.
 */
import { expect, test } from 'vitest';
import { i18n } from '@/i18n/setup';
import { describeDevice } from '@/service/sign-in/installation';
import { displayDeviceName, platformIconName } from './deviceDisplay';

// The label ignores the case of the platform, but the icon does not: 'iOS' is labelled 'iOS App'
// and still gets the globe. A browser's name wins over its computer, as ' Some Browser ' on
// 'macos' shows.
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

const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Safari/605.1.15';
const WINDOWS = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/130.0 Safari/537.36';
const LINUX = 'Mozilla/5.0 (X11; Linux x86_64) Chrome/130.0 Safari/537.36';
const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_2 like Mac OS X) Mobile/15E148 Safari/604.1';

// In the desktop and browser rows the phone argument is 'android', yet it must not appear in the
// result: the product and the user agent decide there.
test.each<[...Parameters<typeof describeDevice>, platform: string, shown: string]>([
  ['phone', 'android', '', 'android', 'Android App'],
  ['phone', 'ios', '', 'ios', 'iOS App'],
  ['desktop', 'android', MAC, 'macos', 'Mac Desktop'],
  ['desktop', 'android', WINDOWS, 'windows', 'Windows Desktop'],
  ['desktop', 'android', LINUX, 'desktop', 'Desktop App'],
  ['browser', 'android', WINDOWS, 'web', 'Desktop Browser'],
  ['browser', 'android', IPHONE, 'web', 'Mobile Browser'],
])('%s (%s, %s) signs in as %s and is listed as "%s"', (product, phone, agent, platform, shown) => {
  const [ownPlatform, name] = describeDevice(product, phone, agent);
  expect(ownPlatform).toBe(platform);
  expect(displayDeviceName({ platform: ownPlatform, name }, i18n.getFixedT('en'))).toBe(shown);
});
