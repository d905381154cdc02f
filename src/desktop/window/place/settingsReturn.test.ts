/*
 * Checks which page the settings return to and which control gets the focus then.
 */
import { expect, test } from 'vitest';
import {
  captureDesktopSettingsReturnLocation,
  getDesktopSettingsReturnLocation,
  resolveDesktopSettingsReturnFocusTestId,
} from './settingsReturn';

test('the settings return to the last page outside of the settings', () => {
  // Has to run before the first capture, because the module keeps the captured page in a variable.
  expect(getDesktopSettingsReturnLocation()).toBe('/(main)');
  captureDesktopSettingsReturnLocation(' /chat/1?a=b ');
  for (const href of ['/(main)/profile?x', '/general-settings', '//elsewhere', 'chat/1', ' ']) {
    captureDesktopSettingsReturnLocation(href);
  }
  expect(getDesktopSettingsReturnLocation()).toBe('/chat/1?a=b');
});

// A name with a space, or with 257 characters where 256 fit, gives way to the default button.
test.each([
  [' sidebar-agent-7 ', 'sidebar-agent-7'],
  ['two words', 'sidebar-open-settings'],
  ['a'.repeat(257), 'sidebar-open-settings'],
  [undefined, 'sidebar-open-settings'],
])('if %s had the focus before the settings, the focus returns to %s', (testID, target) => {
  expect(resolveDesktopSettingsReturnFocusTestId(testID)).toBe(target);
});
