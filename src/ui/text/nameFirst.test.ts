import { expect, test } from 'vitest';
import { nameFirst } from './nameFirst';

test.each([
  [['Fix the login', 'Gone for good.'], 'Fix the login\nGone for good.'],
  [['R&D'], 'R&D'],
  [['  First line\n\n second\tline ', 'Gone.'], 'First line second line\nGone.'],
  [['a'.repeat(30) + 'b'.repeat(40), ''], `${'a'.repeat(30)}bb…${'b'.repeat(31)}`],
  [['登录'.repeat(40), '无法恢复。'], `${'登录'.repeat(8)}…录${'登录'.repeat(7)}\n无法恢复。`],
] as const)('the name %j stands on one line above the text', ([name, text], message) => {
  expect(nameFirst(name, text)).toBe(message);
});
