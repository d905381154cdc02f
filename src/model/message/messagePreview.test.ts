/*
 * Checks how a stored message becomes one line of a list: links to files turn into counts,
 * markdown disappears, and payloads without readable text give an empty string. The first table
 * shares two attachments and the links built from them, which its rows pass as text, as objects or
 * as both. The later tables feed stored or cut-off text to the display and cleaning functions.
 */
import { expect, it } from 'vitest';
import { type Attachment, buildAttachmentMarkdownRef } from '@/model/message/attachment';
import {
  buildSessionMessagePreview,
  cleanPreviewDisplayText,
  extractLatestReadablePreview,
  extractPreviewText,
  formatSessionPreviewForDisplay,
} from '@/model/message/messagePreview';

/**
 * An unescaped `]` would end the link's label early, so IMAGE_LINE would miss the line and the
 * link would count as text.
 */
const image: Attachment = {
  path: '/r/a [1].png',
  name: 'a [1].png',
  mimeType: 'image/png',
  kind: 'image',
};
const file: Attachment = { path: 'C:\\r\\b.pdf', name: 'b.pdf', mimeType: 'x/y', kind: 'file' };
const references = [image, file].map(buildAttachmentMarkdownRef);

// Links are counted only if no attachments are given. Two links beside `[image]` are dropped, and
// the list gives 1 image and 1 - 1 = 0 files: "[Image]".
it.each<[string, string, Attachment[] | null, string]>([
  ['two image references', '![](a.png)\n ![b](<c d.png>)', null, '[2 Images]'],
  ['references with brackets in the name', references.join('\n'), null, '[Image · File]'],
  ['attachments', '', [image, file], '[Image · File]'],
  ['references of attachments, counted once', references.join('\n'), [image], '[Image]'],
  ['files and folders', '', [file, { ...file, kind: 'folder' }], '[2 Files]'],
  ['text around a reference', `One\n${references[0]}\n two`, [image], 'One two'],
  ['a link inside a sentence', 'See [b](</r/b>) now', null, 'See [b](</r/b>) now'],
  ['nothing', ' \n', null, ''],
])('previews %s', (_name, content, attachments, expected) => {
  expect(buildSessionMessagePreview(content, attachments)).toBe(expected);
});

// In the cut-off reports, WORKER_REPORT can do without everything after the title, even the
// closing bracket.
it.each([
  ['## Plan for **today**', 'Plan for today'],
  ['[Image · 3 Files]', 'Image · 3 Files'],
  ['[2 Images]', '2 Images'],
  ['data:image/png;base64,iVBORw0KGgo', ''],
  ['{"a":1}', ''],
  ['Run `npm test` in [the app](</r/app>)', 'Run npm test in the app'],
  ['[创建 Agent · Fix \\[a\\] · b](vantorel://session/sess_worker_1)', 'Fix [a] · b'],
  ['[Agent 完成 · Fix it](vantorel://session/sess_worker_1) **Done**', 'Fix it · Done'],
  ['[停止 Agent · Fix it](vantorel://session/sess_wo…', 'Fix it'],
  ['[创建 Agent · Fix a very long…', 'Fix a very long…'],
  [null, ''],
])('shows the stored preview %j', (stored, expected) => {
  expect(formatSessionPreviewForDisplay(stored)).toBe(expected);
});

it('describes attachments with the given labels', () => {
  const labels = { image: '图片', files: (count: number) => `${count} 个文件` };
  expect(formatSessionPreviewForDisplay('[Image · 2 Files]', labels)).toBe('图片 · 2 个文件');
});

// The asterisks of `1*2*3` stay, because emphasis must begin at the start or after whitespace.
it.each([
  ['[a](x(1).md) and ![b](<c (d>)', 'a and b'],
  ['See [the plan](https://exam', 'See the plan'],
  ['See [the plan](<C:/My (fi', 'See the plan'],
  ['[a \\[1\\].txt](</r/a [1].txt>)', 'a [1].txt'],
  ['- one\n> two\n1*2*3', 'one two 1*2*3'],
  ['*Done*, __really__ ~~not~~ **so**。', 'Done, really not so。'],
])('cleans %j', (text, expected) => {
  expect(cleanPreviewDisplayText(text)).toBe(expected);
});

// By descending `ts` the tool call comes first, but its preview is empty, so the search goes on to
// "New" and never reaches "Old".
it('finds the latest message that people can read', () => {
  const envelope = (id: string, ts: number, payload: string) =>
    ({ id, sessionId: 's', role: 'agent', ts, payload }) as const;
  expect(
    extractLatestReadablePreview([
      envelope('1', 1, 'Old'),
      envelope('3', 3, '{"v":1,"type":"tool","name":"Bash"}'),
      envelope('2', 2, '{"v":1,"type":"note","content":"New"}'),
    ]),
  ).toBe('New');
  expect(extractPreviewText('{"v":1,"type":"approval_pending"}')).toBe('需要用户确认');
});
