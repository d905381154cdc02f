/*
 * Checks which route parameters end up in a preview request and which path refuses it altogether.
 */
import { expect, test } from 'vitest';
import { readPreviewRequest, readSessionId } from './attachmentPreviewRoute';

// An invalid optional field is dropped without refusing the request: "012" and "1e3" are no line
// numbers, ten digits are one too many, and a name with a tab gives way to the path.
test.each([
  [
    { path: '/code/a.ts', line: '12', endLine: '3' },
    { name: 'a.ts', line: 12, endLine: 3 },
  ],
  [{ path: 'C:\\code\\图 1.png', kind: 'image', line: '012' }, { name: '图 1.png' }],
  [
    { path: '/code/', kind: 'folder', name: 'a\tb' },
    { name: '/code/', kind: 'folder' },
  ],
  [{ path: '/a', name: 'b', line: '1e3', endLine: '1234567890' }, { name: 'b' }],
])('the parameters %o request %o', (params, asked) => {
  expect(readPreviewRequest(params)).toEqual({ id: 0, path: params.path, ...asked });
});

test.each([undefined, '', 'a\nb', '\u007f', 'x'.repeat(4097), ['a', 'b']])(
  'the path %j is refused',
  (path) => expect(readPreviewRequest({ path })).toBeNull(),
);

test('a session has an id of 191 letters at most', () => {
  expect(readSessionId('s'.repeat(191))).toBeTruthy();
  expect(readSessionId('s'.repeat(192))).toBeUndefined();
});
