import { describe, expect, it } from 'vitest';
import {
  autolinkLocalFileReferencesInMarkdown,
  splitAutolinkPathTrailingPunctuation,
} from '@/model/message/autolinkLocalFiles';

describe('autolinkLocalFileReferencesInMarkdown', () => {
  it.each([
    ['see src/a.py.', 'see [src/a.py](<src/a.py>).'],
    ['src/a.py:7 src/b.py:7-9', '[src/a.py:7](<src/a.py:7>) [src/b.py:7-9](<src/b.py:7-9>)'],
    ['改了，/w/文档.md，完成', '改了，[/w/文档.md](</w/文档.md>)，完成'],
    [
      '已改（src/a.py:7）和“b/终稿（二）.md”！',
      '已改（[src/a.py:7](<src/a.py:7>)）和“[b/终稿（二）.md](<b/终稿（二）.md>)”！',
    ],
    ['C:\\w\\a.ts', '[C:\\\\w\\\\a.ts](<C:\\w\\a.ts>)'],
    ['a/b.json5 and a/b.jsonc', 'a/b.json5 and [a/b.jsonc](<a/b.jsonc>)'],
  ])('links %s', (text, expected) => {
    expect(autolinkLocalFileReferencesInMarkdown(text)).toBe(expected);
  });

  it.each([
    'README.md',
    'run `cat src/a.py` now',
    '[source](src/a.py) and ![](</w/my shot.png>)',
    '[![](</w/my shot.png>)](src/a.py) and [a label\nof two lines](src/a.py)',
    'https://example.com/src/a.py',
    '<img src="/w/a.png">',
    '```sh\ncat src/a.py\n```',
    '`a` \0VTREF0\0',
    '~~~~\nsrc/a.py\n~~~\nsrc/b.py',
  ])('leaves %s alone', (text) => {
    expect(autolinkLocalFileReferencesInMarkdown(text)).toBe(text);
  });

  it('links paths again after a closed code block', () => {
    const code = '  ```\n  src/a.py\n  ```';
    expect(autolinkLocalFileReferencesInMarkdown(`/w/x.ts\n${code}\n/w/y.ts`)).toBe(
      `[/w/x.ts](</w/x.ts>)\n${code}\n[/w/y.ts](</w/y.ts>)`,
    );
  });
});

it.each([
  ['a/b.ts。！', 'a/b.ts', '。！'],
  ['a/b.ts:', 'a/b.ts', ':'],
  ['a/b.ts:10:', 'a/b.ts:10:', ''],
])('separates the path in %s from the punctuation after it', (text, path, trailing) => {
  expect(splitAutolinkPathTrailingPunctuation(text)).toEqual({ path, trailing });
});
