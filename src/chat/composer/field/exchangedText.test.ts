import { expect, test } from 'vitest';
import { repeatChange } from './exchangedText';

test.each([
  ['a key behind a word', 'ok\nsee', 'ok\nse', 'se', 'ok\nsee'],
  ['a key before a phone has shown it', 'see', 'ok\nse', 'se', 'ok\nsee'],
  ['a letter deleted before a phone has shown it', 's', 'ok\nse', 'se', 'ok\ns'],
  ['a letter deleted from what has returned', 'o', 'ok', '', 'o'],
  ['all of it deleted', '', 'ok', '', ''],
  ['a key pressed while the field is being emptied', 'oky', '', 'ok', 'y'],
  ['the old text once more', 'ok', '', 'ok', ''],
  ['the same word begun again', 'o', '', 'ok', 'o'],
  ['a shorter text than the one just sent', '哈哈', '', '哈哈哈', '哈哈'],
  ['an emoji like the one just sent', '👍🏻', '', '👍🏽', '👍🏻'],
  ['the last of the words that were added, deleted again', '你', '你好', '你', '你'],
  ['a letter in front of words that were added', 'xab', 'ab\ncd', 'ab', 'xab\ncd'],
  ['a letter behind the rest of a sent text', 'abcde', 'cd', 'abcd', 'cde'],
])('%s', (_, reported, text, before, meant) => {
  expect(repeatChange(reported, text, [before])).toBe(meant);
});
