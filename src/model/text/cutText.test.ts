import { expect, test } from 'vitest';
import { splitText } from './cutText';

test.each([
  ['abcde', ['abcde']],
  ['ab\ncd ef', ['ab', 'cd ef']],
  ['ab cd ef', ['ab cd', 'ef']],
  ['abcdefg', ['abcde', 'fg']],
  ['abcd😀e', ['abcd', '😀e']],
])('%j becomes %j', (text, parts) => {
  expect(splitText(text, 5)).toEqual(parts);
});
