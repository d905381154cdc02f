import { expect, test } from 'vitest';
import { nameFirst } from './nameFirst';

test.each([
  [['Fix the login', 'Gone for good.'], 'Fix the login\n\nGone for good.'],
  [['R&D'], 'R&D'],
  [['', 'Gone.'], 'Gone.'],
  [['  First line\n\n second\tline ', 'Gone.'], 'First line second line\n\nGone.'],
  [['a'.repeat(30) + 'b'.repeat(40), ''], `${'a'.repeat(26)}…${'b'.repeat(25)}`],
  [['登录'.repeat(40)], `${'登录'.repeat(6)}登…${'登录'.repeat(6)}`],
] as const)('the name %j stands on one line above the text', ([name, text], message) => {
  expect(nameFirst(name, text)).toBe(message);
});
