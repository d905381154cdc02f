import { expect, test, vi } from 'vitest';
import { pickDocuments, pickMedia } from './index';
import { windowClosed } from './openPicker';

const device = vi.hoisted(() => ({
  runtimePlatform: '',
  assets: [] as object[],
  quality: 0,
  chosen: undefined as unknown,
}));
const activity = vi.hoisted(() => ({ listener: (_activity: string) => {} }));
const getDocumentAsync = vi.hoisted(() => vi.fn());
vi.mock('@/platform/os', () => device);
vi.mock('@/platform/appState', () => ({
  subscribeAppActivity: (listener: typeof activity.listener) => {
    activity.listener = listener;
    return () => {};
  },
}));
vi.mock('@/platform/files', () => ({
  cacheFolder: () => ({ write() {}, remove() {}, uriOf: (name: string) => `file:///${name}` }),
}));
vi.mock('@/platform/images', () => ({
  async editToJpeg(uri: string) {
    if (uri.endsWith('broken.heic')) throw new Error('Loading bitmap failed');
    return new Uint8Array(3);
  },
}));
vi.mock('expo-document-picker', () => ({ getDocumentAsync }));
vi.mock('expo-image-picker', () => ({
  UIImagePickerPreferredAssetRepresentationMode: {},
  async launchImageLibraryAsync({ quality }: { quality: number }) {
    device.quality = quality;
    await device.chosen;
    return device;
  },
}));

test.each([
  ['android', 0.85, '相片 1.2.HEIC', 'image/heic', '相片 1.2.jpg'],
  ['android', 0.85, 'photo.jpeg', 'image/jpeg', 'photo.jpeg'],
  ['android', 0.85, 'broken.heic', 'image/heic', null],
  ['android', 0.85, 'wave.gif', 'image/gif', null],
  ['android', 0.85, 'clip.mp4', 'video/mp4', null],
  ['android', 1, 'raw.heic', 'image/heic', null],
  ['ios', 0.85, 'kept.heic', 'image/heic', null],
])(
  'on %s at quality %d, "%s" of %s becomes the JPEG %s (null: stays as it is)',
  async (runtimePlatform, quality, fileName, mimeType, jpegName) => {
    const uri = `file:///copy/${fileName}`;
    const type = mimeType.split('/')[0];
    Object.assign(device, { runtimePlatform, assets: [{ uri, fileName, mimeType, type }] });
    const [picked] = await pickMedia({ quality });
    const jpeg = {
      uri: `file:///${fileName}.jpg`,
      name: jpegName,
      mimeType: 'image/jpeg',
      size: 3,
    };
    expect(picked).toMatchObject(jpegName ? jpeg : { uri, name: fileName, mimeType });
    // Android's picker must not compress anything, because it would make a still picture of a GIF.
    expect(device.quality).toBe(runtimePlatform === 'android' ? 1 : quality);
  },
);

test.each([
  ['open', 'unreadable_file'],
  ['closing', 'unreadable_file'],
  ['closed', []],
])(
  "if Android replaces the app's window while the photo picker is %s, the choice ends with %j",
  async (state, expected) => {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    let answer = () => {};
    Object.assign(device, {
      assets: [],
      chosen: new Promise<void>((resolve) => (answer = resolve)),
    });
    const picked = pickMedia({ quality: 1 }).catch((error) => error.message);
    activity.listener('background');
    if (state !== 'open') activity.listener('active');
    if (state === 'closed') await vi.advanceTimersByTimeAsync(2000);
    windowClosed();
    vi.useRealTimers();
    if (state === 'closed') answer();
    expect(await picked).toEqual(expected);
  },
);

test.each([
  ['ERR_UNEXPECTED', 'unreadable_file'],
  // A second press, while the picker is opening.
  ['ERR_PICKING_IN_PROGRESS', []],
])("the picker's error %s becomes %j", async (code, expected) => {
  getDocumentAsync.mockRejectedValue(Object.assign(new Error('Call to function …'), { code }));
  expect(await pickDocuments().catch((error) => error.message)).toEqual(expected);
});
