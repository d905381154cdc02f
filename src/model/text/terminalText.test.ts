import { expect, test } from 'vitest';
import { terminalText, withoutColours } from './terminalText';

test.each([
  ['colours', '\u001b[1;32m✓\u001b[39m a\u001b[38:5:208mb\u001b(B\u001b[m', '✓ ab'],
  ['a cursor that is hidden and moved', '\u001b[?25l\u001b7a\u001b[2K\u001b[1A\u001b8b', 'ab'],
  ['a progress bar', '10%\r\u001b[32m55%\r100%\u001b[0m\r\u001b[K\r\ndone', '100%\ndone'],
  ['a progress bar that is overwritten with blanks', 'a\n10%\r100%\r    \nb', 'a\n100%\nb'],
  ['a progress bar that moves the cursor back', '⠋ a\u001b[2K\u001b[1G⠙ b\u001b[2K\u001b[Gc', 'c'],
  [
    'a progress bar that a test runner removes',
    'Looking for tests...\u001b[999D\u001b[KPASS a',
    'PASS a',
  ],
  ['backspaces', 'Tables: 0/1\b\b\b   \b\b\bdone\n中文 |\b/\b', 'Tables: done\n中文 /'],
  ['columns', '10:00\u001b[2Ca\u001b[Cb', '10:00 a b'],
  [
    'a title and a link',
    '\u001b]0;npm\u0007a \u001b]8;;file://a\u001b\\b\u001b]8;;\u001b\\',
    'a b',
  ],
  ['a pager', '\u001b[?1h\u001b=\ra\n\r\u001b[K\u001b[?1l\u001b>b', 'a\nb'],
  ['colours in the old form', '\u009b32m✓\u009b0m a', '✓ a'],
  ['Windows line breaks', 'a\r\n\r\n  b\r\n  \n', 'a\n\n  b\n  \n'],
  ['no complete command', 'a\u202eb\u0007\u001b]0;c\nd', 'a\u202eb\u0007\u001b]0;c\nd'],
  ...['\u001b', '\u001b[', '\u001b[38;5', '\u001b(', '\u001b]8;;http'].map((end) => [
    'a command that is cut off',
    `a${end}`,
    'a',
  ]),
])('the output of a program with %s (%#)', (_, output, text) => {
  expect(terminalText(output)).toBe(text);
});

test('`withoutColours` removes only the colours', () => {
  expect(withoutColours('\u001b[1m\u001b[32ma\u001b[m\r\u001b[2K\u001b[3')).toBe(
    'a\r\u001b[2K\u001b[3',
  );
});
