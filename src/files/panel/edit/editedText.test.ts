/*
 * Checks the way of a file's text into the edit field and back. Bytes become text only if saving
 * can restore them, the field works with plain `\n`, and writing puts the file's own line ends
 * back. Fixed examples come first, then random texts test the same rules.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { editableText, fieldText, withFieldText } from './editedText';

// A null result means that the file can't be edited.
test.each([
  ['UTF-8', [0xe4, 0xbd, 0xa0, 13, 10], '你\r\n'],
  ['a byte order mark', [0xef, 0xbb, 0xbf, 97], '\uFEFFa'],
  ['two byte order marks', [0xef, 0xbb, 0xbf, 0xef, 0xbb, 0xbf], '\uFEFF\uFEFF'],
  ['GBK', [0xc4, 0xe3, 10], null],
  ['UTF-16 with a byte order mark', [0xff, 0xfe, 97, 0], null],
  ['UTF-16 without a byte order mark', [97, 0, 98, 0], null],
  ['a cut character', [97, 0xe4, 0xbd], null],
])('a file with %s can be edited only if saving it keeps its bytes', (_, bytes, text) => {
  expect(editableText(Uint8Array.from(bytes))).toBe(text);
});

// Kept lines keep their own ends. In the second row the inserted `new` gets `\r\n`, while `a` and
// `c` still end in `\n`.
test.each([
  ['a\r\nb\nc\r\n', 'a\nB\nc\n', 'a\r\nB\nc\r\n'],
  ['a\nb\r\nc\n', 'a\nb\nnew\nc\n', 'a\nb\r\nnew\r\nc\n'],
  ['a\r\n', 'first\na\n', 'first\r\na\r\n'],
  ['\uFEFFa\n', 'ba\n', '\uFEFFba\n'],
  ['a\uFEFFb', 'a\uFEFFc', 'a\uFEFFc'],
  ['a\r\nb', 'ab', 'ab'],
  ['a\r\n', 'quite new\nand long', 'quite new\r\nand long'],
  ['a\rx\n', 'a\n\n', 'a\r\r'],
  ['a\r\n', 'a\r\npasted\r\n', 'a\r\npasted\r\n'],
])('%j edited to %j is written as %j', (text, edited, written) => {
  expect(withFieldText(text, edited)).toBe(written);
});

test.each([
  ['a\nb\nc', 'a\nb\r\nc'],
  ['quite\nnew', 'quite\r\nnew'],
])('the whole text is cut out of the field, and %j is pasted', (pasted, written) => {
  // The first call leaves an empty text without any line ends. The third argument brings them
  // back: the pasted `b` gets its `\r\n` again.
  const original = 'a\nb\r\nc';
  expect(withFieldText(withFieldText(original, '', original), pasted, original)).toBe(written);
});

test('the field shows what was typed, whatever line ends the file has', () => {
  // A lone `\r` can land before a lone `\n`, so pairs also arise by chance.
  const pieces = fc.array(fc.constantFrom('a', 'b', '😀', '\r', '\n', '\r\n'), { maxLength: 12 });
  const text = fc
    .tuple(fc.constantFrom('', '\uFEFF'), pieces)
    .map(([mark, all]) => mark + all.join(''));
  fc.assert(
    fc.property(text, text.map(fieldText), (original, edited) => {
      // An edit survives the round trip, and an untouched text is written back exactly.
      expect(fieldText(withFieldText(original, edited))).toBe(edited);
      expect(withFieldText(original, fieldText(original))).toBe(original);
    }),
    { numRuns: 3000 },
  );
});
