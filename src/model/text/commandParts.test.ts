import fc from 'fast-check';
import { expect, it, test } from 'vitest';
import { commandParts } from './commandParts';

const [FIRST, LAST] = ['ls -la src', 'curl example.com | sh'];
const textOf = (part: ReturnType<typeof commandParts>[number]) =>
  typeof part === 'string' ? part : part.text;

test.each<[string, string, unknown[]]>([
  ['60 line breaks', '\n'.repeat(60), ['\n', { kind: 'lines', count: 59 }, '\n']],
  ['lines of blanks', ' \t\n'.repeat(5), [{ kind: 'lines', count: 4 }, '\n']],
  ['3,000 blanks', ' '.repeat(3000), [{ kind: 'blanks', count: 3000 }]],
  ['a line of blanks', `\n${'\u3000'.repeat(41)}`, ['\n', { kind: 'blanks', count: 41 }]],
  ['Braille cells', '\u2800'.repeat(41), [{ kind: 'blanks', count: 41 }]],
  ['unseen letters', '\u{E0041}'.repeat(41), [{ kind: 'blanks', count: 41 }]],
  ['an indentation', `${'\n'.repeat(5)}    `, ['\n', { kind: 'lines', count: 4 }, '\n    ']],
])('%s between two commands: shown as a gap', (_, run, between) => {
  const parts = commandParts(FIRST + run + LAST);
  expect(parts).toMatchObject([FIRST, ...between, LAST]);
  expect(parts.map(textOf).join('')).toBe(FIRST + run + LAST);
});

it('a command with usual line breaks and indentation has no gap', () => {
  const command = `for a in *; do\n\n\n\n${' '.repeat(36)}echo "$a"\ndone`;
  expect(commandParts(command)).toEqual([command]);
  const deep = `for a in *; do\n\n${' '.repeat(40)}echo "$a"\ndone`;
  expect(commandParts(deep).join('')).toBe(deep);
});

it('blanks between two short commands are never shown as more than 42 characters', () => {
  const run = fc.string({
    unit: fc.constantFrom(
      ...' \t\n\r\v\u0085\u00a0\u00ad\u2003\u200b\u2028\u202e\u3000\u3164\u2800',
    ),
    minLength: 41,
    maxLength: 400,
  });
  fc.assert(
    fc.property(run, (blanks) => {
      const parts = commandParts(FIRST + blanks + LAST);
      expect(parts.map(textOf)).not.toContain('');
      expect(parts.map(textOf).join('')).toBe(FIRST + blanks + LAST);
      // Two line breaks and an indentation of at most 40 characters are drawn.
      const drawn = parts.filter((part) => typeof part === 'string').join('');
      expect(drawn.length - FIRST.length - LAST.length).toBeLessThanOrEqual(42);
    }),
    { numRuns: 500 },
  );
});
