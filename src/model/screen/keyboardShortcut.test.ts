/*
 * Checks key presses against shortcuts, mainly how strictly the modifier keys must agree.
 */
import { expect, test } from 'vitest';
import { matchesShortcut } from './keyboardShortcut';

/**
 * Each row names only the keys that are held down. The others come from here as false.
 */
const plain = { metaKey: false, ctrlKey: false, shiftKey: false, altKey: false };

// Shift that the shortcut does not ask for is accepted with "/", which is a sign, but not with the
// letter "n".
test.each([
  [{ key: 'k', metaKey: true }, { key: 'k', metaOrCtrl: true }, true],
  [{ key: 'k' }, { key: 'k', metaOrCtrl: true }, false],
  [{ key: 'k', ctrlKey: true }, { key: 'k' }, false],
  [{ key: 'C', ctrlKey: true, shiftKey: true }, { key: 'c', metaOrCtrl: true, shift: true }, true],
  [{ key: 'N', ctrlKey: true, shiftKey: true }, { key: 'n', metaOrCtrl: true }, false],
  [{ key: '/', ctrlKey: true, shiftKey: true }, { key: '/', metaOrCtrl: true }, true],
  [{ key: 'n', ctrlKey: true, altKey: true }, { key: 'n', metaOrCtrl: true }, false],
])('the key press %j matches the shortcut %j: %s', (press, shortcut, matches) => {
  expect(matchesShortcut({ ...plain, ...press }, shortcut)).toBe(matches);
});
