import { expect, test, vi } from 'vitest';
import { machineWithFiles } from '@/files/testing/machineWithFiles';
import { i18n } from '@/i18n/setup';
import { buildAttachmentMeta } from '@/model/message/attachment';
import {
  type ChatPreviewDevice,
  type ChatPreviewInputs,
  createChatPreviewActions,
} from './chatPreviewActions';
import { createLongScreenshot } from './longScreenshot';

const t = i18n.getFixedT('en');

function chatWith(inputs: Partial<ChatPreviewInputs> = {}, given: Partial<ChatPreviewDevice> = {}) {
  const showToast = vi.fn();
  const findFile = async (_: string, paths: readonly string[]) => paths.at(0) ?? '';
  const device = { t, navigate: vi.fn(), saveImage: vi.fn(), copyText: vi.fn(), findFile };
  const chat = { sessionId: 's', machineId: 'm', workDir: '/p', hydratedMessages: [] };
  const actions = createChatPreviewActions(
    () => ({ ...chat, send: vi.fn(), isInFront: () => true, showToast, ...inputs }),
    { ...device, ...given },
  );
  return { ...actions, ...device, showToast };
}

test.each([
  [['a.png', 'b.png', 'https://example.com/c.png'], '["/p/a.png","/p/b.png"]'],
  [['a.png', '/p/a.png'], undefined],
  [['b.png', 'c.png'], undefined],
])('a.png among %j opens the gallery %s, or else the side panel', async (imagePaths, gallery) => {
  const onOpenSidePreview = vi.fn();
  const chat = chatWith({ onOpenSidePreview });
  await chat.openAttachmentPreview('a.png', imagePaths);
  expect(chat.navigate.mock.lastCall?.[0].params.imagePaths).toBe(gallery);
  expect(onOpenSidePreview).toHaveBeenCalledTimes(gallery ? 0 : 1);
});

test('a "#" in the path of a project or of an attachment is part of the name', async () => {
  const attachments = ['/C#/.uploads/图 #1.png', 'b?.png'].map((path) =>
    buildAttachmentMeta({ path }),
  );
  const chat = chatWith({ workDir: '/C#', hydratedMessages: [{ content: '', attachments }] });
  await chat.openAttachmentPreview('src/a.cs#L3');
  await chat.openAttachmentPreview(
    '/C#/.uploads/图 #1.png',
    attachments.map(({ path }) => path),
  );
  expect(chat.navigate.mock.calls.map(([{ params }]) => params)).toMatchObject([
    { path: '/C#/src/a.cs', name: 'a.cs', line: '3' },
    {
      name: '图 #1.png',
      mimeType: 'image/png',
      imagePaths: '["/C#/.uploads/图 #1.png","/C#/b?.png"]',
    },
  ]);
});

test('a press opens the file that the machine has, unless the person has left or pressed something else meanwhile', async () => {
  const isInFront = vi.fn(() => true);
  const findFile = async (_: string, paths: readonly string[]) => paths.at(-1) ?? '';
  const chat = chatWith({ isInFront }, { findFile });
  const presses = ['my%20plan.md', '<C# notes.md>'].map((link) => chat.openAttachmentPreview(link));
  await Promise.all(presses);
  isInFront.mockReturnValue(false);
  await chat.openAttachmentPreview('my%20plan.md');
  expect(chat.navigate.mock.calls.map(([{ params }]) => params)).toMatchObject([
    { path: '/p/C# notes.md', name: 'C# notes.md' },
  ]);
});

test('a toast says whether a picture was saved, and where', async () => {
  const { send, control } = await machineWithFiles({ 'a.png': new Uint8Array([1, 2, 3]) });
  const chat = chatWith({ send, workDir: '~' });
  chat.saveImage.mockResolvedValueOnce('library').mockResolvedValueOnce('permission-denied');
  chat.saveImage.mockResolvedValueOnce('downloads');
  for (const path of ['a.png', 'a.png', 'a.png', 'gone.png']) await chat.handleSaveImage(path);

  expect(chat.saveImage).toHaveBeenCalledWith('a.png', new Uint8Array([1, 2, 3]), 'image/png');
  expect(control.requests('fs.read')[0]?.body).toMatchObject({ path: '~/a.png', rootPath: '~' });
  expect(chat.showToast.mock.calls).toEqual([
    ['a.png was saved to Photos', 'success'],
    ['Photos access is required to save images or videos', 'error'],
    ['a.png was saved to Downloads', 'success'],
    ['Failed to save image: gone.png', 'error'],
  ]);
});

test.each([
  [' chosen ', ['old'], [['chosen']], 'Copied'],
  [' ', ['old', ' new\n', ' '], [['new']], 'Copied'],
  ['', [' '], [], 'No message to copy yet'],
])('with %j selected in %j, copying takes %j', async (selection, contents, copied, toast) => {
  const hydratedMessages = contents.map((content) => ({ content }));
  const chat = chatWith({ hydratedMessages, selectedText: () => selection });
  await chat.handleCopyCurrentMessage();
  expect(chat.copyText.mock.calls).toEqual(copied);
  expect(chat.showToast.mock.lastCall?.[0]).toBe(toast);
});

test.each([
  ['a/b: "c"', 'a-b- -c-'],
  ['  ', 'chat'],
  [`${'字'.repeat(47)}😀😀`, `${'字'.repeat(47)}😀`],
])('a double press after a failure shares one long screenshot of "%s"', async (title, start) => {
  const captureLongScreenshot = vi
    .fn()
    .mockRejectedValueOnce(new Error('timeout'))
    .mockResolvedValue({ dataUrl: 'data:image/png;base64,AQI=' });
  const device = { t, alert: vi.fn(), share: vi.fn() };
  const chatWebViewRef = { current: { captureLongScreenshot } };
  const { handleLongScreenshot: take } = createLongScreenshot(
    () => ({ title, chatWebViewRef, hideSessionDetails() {} }),
    device,
  );
  await take();
  await Promise.all([take(), take()]);

  expect(device.alert).toHaveBeenCalledOnce();
  const name = expect.stringMatching(`^${start}-\\d{4}-[\\dT-]+Z\\.png$`);
  expect(device.share.mock.calls).toEqual([[name, new Uint8Array([1, 2]), 'image/png']]);
});
