/*
 * Checks who gets the stored page back and when its entry is removed, using a Map in place of the
 * window's storage.
 */
import { expect, test } from 'vitest';
import {
  forgetDesktopCrashRecoverySession,
  readDesktopCrashRecoveryRoute,
  recordDesktopCrashRecoveryRoute,
} from './crashRecovery';

/**
 * Has to equal the key in the module, which does not export it, or the prepared entries would not
 * be found.
 */
const KEY = 'vantorel.desktop.crashRecovery.v1';

function storageWith(text?: string) {
  const documents = new Map(text === undefined ? [] : [[KEY, text]]);
  return {
    documents,
    getItem: (key: string) => documents.get(key) ?? null,
    setItem: (key: string, value: string) => void documents.set(key, value),
    removeItem: (key: string) => void documents.delete(key),
  };
}

test('the last place is returned only to the account that it belongs to', () => {
  const storage = storageWith();
  expect(recordDesktopCrashRecoveryRoute('/(main)/chat/s1', 'ada', storage)).toBe(true);
  // The refusal comes before any write, so the chat stored above survives.
  expect(recordDesktopCrashRecoveryRoute('/profile', 'ada', storage)).toBe(false);
  expect(readDesktopCrashRecoveryRoute('bob', storage)).toBeNull();
  expect(readDesktopCrashRecoveryRoute('ada', storage)).toBe('/chat/s1');
  forgetDesktopCrashRecoverySession('ada', 's1', storage);
  expect(readDesktopCrashRecoveryRoute('ada', storage)).toBeNull();
});

// Broken JSON and a forbidden page are removed. Version 2 returns null before the removal,
// although its page would be allowed.
test.each([
  ['{"version":1', false],
  ['{"version":1,"accountId":"ada","href":"/spaces/invite"}', false],
  ['{"version":2,"accountId":"ada","href":"/machines"}', true],
])('the entry %s is ignored; it stays stored: %s', (text, stays) => {
  const storage = storageWith(text);
  expect(readDesktopCrashRecoveryRoute('ada', storage)).toBeNull();
  expect(storage.documents.has(KEY)).toBe(stays);
});
