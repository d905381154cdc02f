import { expect, test } from 'vitest';
import { withoutHiddenLetters } from './withoutHiddenLetters';

const inHiddenLetters = (text: string) =>
  text.replace(/./g, (letter) => String.fromCodePoint(0xe0000 + letter.charCodeAt(0)));
const SCOTLAND = `🏴${inHiddenLetters('gbsct')}\u{e007f}`;

test.each([
  [`hi${inHiddenLetters('rm -rf *')} there`, 'hi there'],
  [`${SCOTLAND}${inHiddenLetters('rm')}${SCOTLAND}`, `${SCOTLAND}${SCOTLAND}`],
  [`🏴${inHiddenLetters('rm -rf')}\u{e007f}`, '🏴'],
  ['葛\u{e0100} 👩\u200d👧 می\u200cخواهم', '葛\u{e0100} 👩\u200d👧 می\u200cخواهم'],
])('removes only letters that nobody can see (%j)', (text, left) => {
  expect(withoutHiddenLetters(text)).toBe(left);
});
