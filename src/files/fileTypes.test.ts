/*
 * Checks what a file's name alone decides: how the file is shown, its language, whether a press on
 * the phone opens it, and its media types for saving and for drawing.
 */
import { expect, test } from 'vitest';
import {
  getMimeType,
  getPreviewFileType,
  getPreviewLanguage,
  guessMimeType,
  isPreviewable,
} from './fileTypes';

const UNKNOWN = 'application/octet-stream';

// The whole name and the extension count separately: `Makefile` is code by its name but isn't
// opened, while `build.makefile` is opened for its extension and stays unknown.
test.each([
  ['README.MD', 'markdown', 'plaintext', true],
  ['logo.SVG', 'svg', 'plaintext', true],
  ['C:\\app.v2\\Makefile', 'code', 'makefile', false],
  ['build.makefile', 'unknown', 'plaintext', true],
  ['Dockerfile.prod', 'unknown', 'plaintext', false],
  ['.env', 'code', 'plaintext', true],
  ['C#/a#1.cs', 'code', 'csharp', true],
  ['main.cc', 'code', 'cpp', false],
  ['table.csv', 'csv', 'plaintext', false],
  ['a.ts/LICENSE', 'unknown', 'plaintext', false],
  ['a.constructor', 'unknown', 'plaintext', false],
])('%s is %s in %s; a press on the phone opens it: %s', (name, type, language, opens) => {
  const told = [getPreviewFileType(name), getPreviewLanguage(name), isPreviewable(name)];
  expect(told).toEqual([type, language, opens]);
});

// An audio file gets its real type only for drawing, a text file only for saving.
test.each([
  ['a.JPG', 'image/jpeg', 'image/jpeg'],
  ['a.heic', 'image/heic', UNKNOWN],
  ['a.bmp', UNKNOWN, UNKNOWN],
  ['a.mp3', UNKNOWN, 'audio/mpeg'],
  ['a.md', 'text/markdown', UNKNOWN],
  ['a.tsx', 'text/plain', UNKNOWN],
])('%s is saved as %s and drawn as %s', (name, saved, drawn) => {
  expect([guessMimeType(name), getMimeType(name)]).toEqual([saved, drawn]);
});
