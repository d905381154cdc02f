import { act, createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { i18n } from '@/i18n/setup';
import { RoomFileNotices } from './RoomFileNotices';
import type { RoomPendingAttachment } from './roomComposerContents';

const announced = vi.hoisted(() => [] as string[]);
vi.mock('@/platform/os', () => ({ os: 'ios' }));
vi.mock('@/platform/screenReader', () => import('@/platform/screenReader/index.native'));
vi.mock('@/ui/Text', () => ({ Text: () => null }));
vi.mock('react-native', () => ({
  AccessibilityInfo: {
    announceForAccessibilityWithOptions: (text: string) => announced.push(text),
  },
}));

type Status = RoomPendingAttachment['status'];

/** Shows the notices on an iPhone. Returns a function that changes the files, and then waits. */
function open() {
  const listening = { addEventListener() {} };
  // React needs no more of an element, because nothing is drawn into it.
  const container = { ...listening, nodeType: 1, tagName: 'DIV', ownerDocument: listening };
  const root = createRoot(container as unknown as Element);
  // Otherwise the notices would be drawn again when a later test file changes the language.
  onTestFinished(() => act(() => root.unmount()));
  const files = new Map<string, Status>();
  return (changes: Record<string, Status>, seconds: number) => {
    for (const [name, status] of Object.entries(changes)) files.set(name, status);
    const attachments = [...files].map(([name, status]) => ({ name, status }));
    const state = { attachments: attachments as RoomPendingAttachment[], fileTrouble: null };
    act(() => root.render(createElement(RoomFileNotices, { state })));
    vi.advanceTimersByTime(seconds * 1000);
    return announced.splice(0);
  };
}

beforeAll(async () => {
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('window', { HTMLIFrameElement: class {} });
  await i18n.changeLanguage('en');
});

test('an iPhone says soon that files have failed, and names the later ones when all uploads have ended', () => {
  const change = open();
  change({ a: 'uploading', b: 'uploading', c: 'uploading', d: 'uploading', e: 'uploading' }, 9);
  change({ a: 'failed' }, 0.1);
  expect(change({ b: 'failed' }, 9)).toEqual(['Upload failed: a, b']);
  expect(change({ c: 'failed' }, 9)).toEqual([]);
  expect(change({ d: 'failed' }, 9)).toEqual([]);
  expect(change({ e: 'ready' }, 9)).toEqual(['Upload failed: a, b, c, d']);
});

test('an iPhone names a later failure within a minute, although a large file is still uploading', () => {
  const change = open();
  expect(change({ a: 'failed' }, 9)).toEqual(['Upload failed: a']);
  expect(change({ b: 'uploading', video: 'uploading' }, 99)).toEqual([]);
  expect(change({ b: 'failed' }, 60)).toEqual(['Upload failed: a, b']);
  expect(change({ video: 'ready' }, 99)).toEqual([]);
});

test('an iPhone says again that a file has failed only if it was tried again', () => {
  const change = open();
  const both = ['Upload failed: a, b'];
  expect(change({ a: 'failed', b: 'failed' }, 9)).toEqual(both);
  expect(change({ c: 'uploading' }, 9)).toEqual([]);
  expect(change({ c: 'ready' }, 9)).toEqual([]);
  expect(change({ a: 'uploading' }, 9)).toEqual([]);
  expect(change({ a: 'failed' }, 9)).toEqual(both);
});
