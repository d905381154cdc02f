import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { machineWithFiles } from '@/files/testing/machineWithFiles';
import { buildAttachmentMeta } from '@/model/message/attachment';
import { saveToDownloads } from '@/platform/downloads';
import { readFileBytes } from '@/platform/files';
import { requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { clearAllAttachmentPreviewCaches } from '@/sync/previews/attachmentPreviews';
import { onMachineReturn } from '@/sync/relay/status/machineConnection';
import { writeFiles } from '../../../../local-service/demo/demoFiles';
import { createAttachmentPreview, shownItem } from './attachmentPreview';
import { downloadGalleryImage, loadGalleryImage } from './chatGalleryImages';
import { readPreviewRoute } from './previewRoute';

vi.mock('@/platform/downloads');
vi.mock('@/platform/files', async (load) => ({
  ...(await load<object>()),
  LARGEST_IN_MEMORY: 1000,
}));
vi.mock('@/platform/photoLibrary');
// Node can't make a smaller picture, so here a thumbnail is the beginning of the file.
vi.mock('@/platform/images', () => ({
  makeThumbnail: async (uri: string) => (await readFileBytes(uri)).slice(0, 3),
  readPictureSize: async () => ({ width: 40, height: 30 }),
}));
vi.mock('@/sync/relay/status/machineConnection');

beforeEach(async () => {
  vi.resetAllMocks();
  vi.mocked(saveToDownloads).mockResolvedValue('saved');
  vi.mocked(onMachineReturn).mockReturnValue(() => {});
  await clearAllAttachmentPreviewCaches();
});

async function previewing(files: Record<string, string>) {
  const machine = await machineWithFiles(files);
  vi.spyOn(accountRuntime, 'requestMachine').mockImplementation(
    machine.phone.app.accountRuntime.requestMachine,
  );
  function open(path: string, machineId: string | null = machine.machineId) {
    const model = createAttachmentPreview(machineId, buildAttachmentMeta({ path }));
    model.start();
    onTestFinished(model.stop);
    const shows = (preview: object) =>
      vi.waitFor(() => expect(model.getState()).toMatchObject({ loading: false, preview }), 10_000);
    return { ...model, shows };
  }
  return { ...machine, open };
}

test('if the path is a folder, it is listed and can be saved as a zip; of two opened entries, the last one is shown', async () => {
  const { control, open } = await previewing({ 'C#/a.ts': 'A', 'C#/b.ts': 'B' });
  const model = open('~/C#');
  await model.shows({ directory: { entries: { length: 2 } } });
  expect(shownItem(model.getState())).toMatchObject({ name: 'C#', kind: 'folder' });
  expect(await model.download()).toEqual({ name: 'C#', result: 'downloads' });
  expect(saveToDownloads).toHaveBeenCalledWith(expect.objectContaining({ name: 'C#.zip' }));

  control.next('fs.read', { type: 'wait', ms: 200 });
  const entries = model.getState().preview.directory?.entries ?? [];
  await Promise.all(entries.map(model.openEntry));
  expect(model.getState()).toMatchObject({ item: { name: 'b.ts' }, preview: { content: 'B' } });
});

test('a file that was seen before is shown at once, and then read again', async () => {
  const { machine, open } = await previewing({ 'a.md': 'old' });
  await open('~/a.md').shows({ content: 'old' });
  const params = { path: '~/a.md', content: 'new' };
  await machine.change((send) => send({ type: 'req', method: 'fs.write', params }), 'repeatable');
  const again = open('~/a.md');
  expect(again.getState()).toMatchObject({ loading: false, preview: { content: 'old' } });
  await again.shows({ content: 'new' });
});

test('a picture opens with all its pixels, also offline, and is drawn anew only if it has changed', async () => {
  const { control, service, machineId, open } = await previewing({ 'a.png': 'red pixels' });
  const read = () => loadGalleryImage(machineId, buildAttachmentMeta({ path: '~/a.png' }));
  const contentOf = async (uri: string) => new TextDecoder().decode(await readFileBytes(uri));
  const red = await read();
  expect(await contentOf(red)).toBe('red pixels');
  expect(await read()).toBe(red);

  await writeFiles(service.folder, { 'a.png': 'red and blue pixels' });
  const blue = await read();
  expect(await contentOf(blue)).toBe('red and blue pixels');
  control.next('fs.read', { type: 'refuse', error: 'Not connected' });
  expect(await read()).toBe(blue);
  expect(open('~/a.png').getState().preview.data).toBe(blue);
});

test('a picture that the person leaves is read no further, and can be opened again at once', async () => {
  const { control, machineId } = await previewing({ 'a.png': 'x'.repeat(2_000_000) });
  const picture = buildAttachmentMeta({ path: '~/a.png' });
  const page = new AbortController();
  control.next('fs.read', { type: 'wait', ms: 1000 });
  const left = loadGalleryImage(machineId, picture, page.signal).catch(() => 'left');
  await vi.waitFor(() => expect(control.requests('fs.read')).toHaveLength(1));
  page.abort();
  const again = loadGalleryImage(machineId, picture);
  expect(await Promise.race([left, again])).toBe(await again);
  expect(await readFileBytes(await again)).toHaveLength(2_000_000);

  const requests = control.requests('fs.read').length;
  expect(await left).toBe('left');
  expect(control.requests('fs.read')).toHaveLength(requests);
});

test.each(['after', 'during'])(
  'a file is read again when its machine returns %s a failed read',
  async (when) => {
    const { control, open } = await previewing({ 'a.md': 'A' });
    control.next('fs.read', { type: 'refuse', error: 'Not connected' });
    const model = open('~/a.md');
    if (when === 'after') await model.shows({ error: 'Not connected' });
    const [[, machineIsBack] = []] = vi.mocked(onMachineReturn).mock.calls;
    machineIsBack?.();
    await model.shows({ content: 'A' });
  },
);

test('a second download is ignored, and an interrupted one saves nothing', async () => {
  const { control, open } = await previewing({ 'a.txt': 'abc' });
  const model = open('~/a.txt');
  await model.shows({ content: 'abc' });
  control.next('fs.read', { type: 'alter', answer: { data: '', length: 0 } });
  expect(await Promise.all([model.download(), model.download()])).toEqual([
    { name: 'a.txt', result: 'failed' },
    undefined,
  ]);
  expect(saveToDownloads).not.toHaveBeenCalled();
  expect(await model.download()).toMatchObject({ result: 'downloads' });
});

test('a file for which the device has no memory is refused as too large', async () => {
  const { open } = await previewing({ 'a.bin': '.'.repeat(1001) });
  expect(await open('~/a.bin').download()).toEqual({ name: 'a.bin', result: 'too-large' });
  expect(saveToDownloads).not.toHaveBeenCalled();
});

test('without a machine nothing is shown or saved', async () => {
  const model = (await previewing({})).open('~/a.txt', null);
  await model.shows({ error: 'Machine is offline' });
  expect(await model.download()).toMatchObject({ result: 'failed' });
});

test("if the photo library refuses a picture, the gallery's download fails", async () => {
  const { machineId } = await previewing({ 'a.jpg': 'picture' });
  const download = () => downloadGalleryImage(machineId, buildAttachmentMeta({ path: '~/a.jpg' }));
  vi.mocked(requestPhotoLibraryWrite).mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  await download();
  await expect(download()).rejects.toThrow('No access');
});

test('invalid lines and kinds in the route are ignored', () => {
  for (const line of ['0', '-3', '2.5', '', 'x']) {
    expect(readPreviewRoute({ line, kind: 'video', path: ['a', 'b'] })).toEqual({});
  }
  expect(readPreviewRoute({ line: '12', kind: 'folder' })).toEqual({ line: 12, kind: 'folder' });
});
