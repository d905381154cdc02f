import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { PREVIEW_LANGUAGE_BY_EXTENSION } from '@/files/fileTypes';
import { buildCodePreviewLines } from './code/highlighter';
import { parseHighlightSegments } from './code/highlightSegments';
import { targetRange } from './code/lineRange';
import { getDataUrl } from './dataUrl';
import { mediaPage, pdfPage, svgPage } from './framePages';
import { markdownBlocks } from './markdown/markdownBlocks';
import { textPieces } from './textPieces';

vi.mock('@/platform/os', async (load) => ({ ...(await load<object>()), runtimePlatform: 'ios' }));

const segmentsOf = (content: string, language: string) =>
  buildCodePreviewLines(content, language).map(({ html }) => parseHighlightSegments(html));

test('highlighting changes no character of a line, in any language', () => {
  const pieces = `' " &lt; &#x27; & <b> </span> <span\tclass="hljs-a"> /* # if 1 中 😀 \` \${`;
  const line = fc.array(fc.constantFrom(' ', ...pieces.split(' ')), { minLength: 1 });
  for (const language of new Set(PREVIEW_LANGUAGE_BY_EXTENSION.values())) {
    for (const written of fc.sample(line, { numRuns: 30, seed: 1 }).map((all) => all.join(''))) {
      const [segments = []] = segmentsOf(written, language);
      expect(segments.map(({ text }) => text).join(''), language).toBe(written);
    }
  }
});

test('a text has the kind of its innermost token, and each line is highlighted by itself', () => {
  expect(segmentsOf('/* open\nuint248 x = 1 ether;\n', 'sol')).toEqual([
    [{ text: '/* open', token: 'comment' }],
    [
      { text: 'uint248', token: 'built_in' },
      { text: ' x = ' },
      { text: '1', token: 'number' },
      { text: ' ' },
      { text: 'ether', token: 'literal' },
      { text: ';' },
    ],
    [{ text: ' ' }],
  ]);
  const [tag = []] = segmentsOf('<a b>', 'xml');
  expect(tag.map(({ token }) => token)).toEqual(['tag', 'name', 'tag', 'attr', 'tag']);
});

test.each([
  [0, 5, undefined],
  [undefined, 5, undefined],
  [7, 5, { start: 7, end: 7 }],
  [7, undefined, { start: 7, end: 7 }],
])('line %s to line %s marks %o', (line, endLine, range) => {
  expect(targetRange(line, endLine)).toEqual(range);
});

test('bytes become a data URL, and data from a machine cannot add elements to the page', () => {
  expect(getDataUrl('a.M4A', 'QUJD')).toBe('data:audio/mp4;base64,QUJD');
  const uri = getDataUrl('a.mp4', 'DATA:,"></template><b>');
  expect(uri).toMatch(/^DATA:/);
  for (const page of [
    svgPage(uri, ''),
    mediaPage('video', uri, ''),
    pdfPage(uri, '', { background: '', isDark: true, failure: '' }),
  ]) {
    expect(page).toContain('&quot;&gt;&lt;/template&gt;&lt;b&gt;');
  }
});

test('a long text is cut into pieces at line ends, or between characters if a line is too long', () => {
  const lines = Array.from({ length: 3000 }, (_, n) => (n % 7 ? `line ${n}` : '')).join('\n');
  expect(textPieces(lines).join('\n')).toBe(lines);
  const oneLine = `a${'😀'.repeat(5000)}`;
  const pieces = textPieces(oneLine);
  expect(pieces.length).toBeGreaterThan(1);
  expect(decodeURIComponent(pieces.map(encodeURIComponent).join(''))).toBe(oneLine);
});

test('a long list continues its numbers in the next block, and a document that is too long is not parsed', () => {
  const list = Array.from({ length: 30 }, (_, n) => `${n + 3}. item`).join('\n');
  expect(markdownBlocks(`\ufeff# Title\n\n${list}`)).toMatchObject([
    { type: 'heading' },
    { start: 3, items: { length: 20 } },
    { start: 23, items: { length: 10 } },
  ]);
  expect(markdownBlocks('word '.repeat(200_000))).toBeUndefined();
});

test.each(['>', '- '])('text that is nested too deep with "%s" is still shown', (mark) => {
  expect(JSON.stringify(markdownBlocks(`${mark.repeat(20_000)} deep`))).toContain(' deep"');
});

test.each([
  ['paragraph', 'word 中文\n'.repeat(10_000)],
  ['quote', '> a\n>\n'.repeat(10_000)],
  ['list in a list', `- top\n${'  - a\n'.repeat(10_000)}`],
  ['table', ['|a', '|-', '|b', '|c'].map((cell) => cell.repeat(2000)).join('\n')],
])('one huge %s is drawn piece by piece, as it is written', (_, text) => {
  const pieces = markdownBlocks(text)?.map((block) => (block.type === 'html' ? block.text : ''));
  expect(pieces?.length).toBeGreaterThan(3);
  expect(pieces?.join('').replaceAll('\n', '')).toBe(text.replaceAll('\n', ''));
});
