/*
 * Checks that markdown is reduced to a short line of plain words, and quickly even for huge input.
 */
import { expect, it } from 'vitest';
import { spokenText } from './spokenText';

it.each([
  ['Run **this**:\n\n```sh\nnpm test\n```\n', 'Run this: npm test'],
  ['| 名称 | 大小 |\n|:---|---:|\n| a.ts | 3 KB |', '名称, 大小 a.ts, 3 KB'],
  ['a\n\n---\n\nb - c', 'a b - c'],
  ['很'.repeat(400), `${'很'.repeat(300)}…`],
])('reads %j aloud', (markdown, spoken) => {
  expect(spokenText(markdown)).toBe(spoken);
});

it('takes little time for a long line', () => {
  const start = performance.now();
  // Long runs of one character would expose heavy backtracking in the regular expressions.
  for (const character of ['-', ' ', '|', '`', '> ']) spokenText(`${character.repeat(200_000)}x`);
  expect(performance.now() - start).toBeLessThan(1000);
});
