import { expect, test } from 'vitest';
import { typedAtReturn } from './typedAtReturn';

test.each([
  ['a key into an empty field', 'oky', 'ok', '', 'ok\ny'],
  ['a key behind a word', 'ok\nsee', 'ok\nse', 'se', 'ok\nsee'],
  ['a key before a phone has shown it', 'see', 'ok\nse', 'se', 'ok\nsee'],
  ['the same in an empty field', 's', 'ok', '', 'ok\ns'],
  ['a letter deleted before that', 's', 'ok\nse', 'se', 'ok\ns'],
  ['a letter deleted from what came back', 'o', 'ok', '', 'o'],
])('%s', (_, reported, text, before, meant) => {
  expect(typedAtReturn(reported, text, before)).toBe(meant);
});
