import { expect, test } from 'vitest';
import { terminalText, withoutColours } from './terminalText';

test.each([
  ['colours', '\u001b[1;32m✓\u001b[39m a\u001b[38:5:208mb\u001b(B\u001b[m', '✓ ab'],
  ['a cursor that is hidden and moved', '\u001b[?25l\u001b7a\u001b[2K\u001b[1A\u001b8b', 'ab'],
  ['a progress bar', '10%\r\u001b[32m55%\r100%\u001b[0m\r\u001b[K\r\ndone', '100%\ndone'],
  ['one that blanks wipe out', 'a\n10%\r100%\r    \nb', 'a\n100%\nb'],
  ['one that moves the cursor back', '⠋ a\u001b[2K\u001b[1G⠙ b\u001b[2K\u001b[Gc', 'c'],
  ['lines of another system', 'a\r\n\r\n  b\r\n', 'a\n\n  b\n'],
  ['other marks', 'a\u202eb\u0007\u001b]0;c', 'a\u202eb\u0007\u001b]0;c'],
  ...['\u001b', '\u001b[', '\u001b[38;5', '\u001b('].map((end) => [
    'half a colour',
    `a${end}`,
    'a',
  ]),
])('the output of a program with %s (%#)', (_, output, text) => {
  expect(terminalText(output)).toBe(text);
});

test('text without its colours keeps everything else', () => {
  expect(withoutColours('\u001b[1m\u001b[32ma\u001b[m\r\u001b[2K\u001b[3')).toBe(
    'a\r\u001b[2K\u001b[3',
  );
});
