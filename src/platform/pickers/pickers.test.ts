import { expect, test, vi } from 'vitest';
import { pickMedia } from './index';

const device = vi.hoisted(() => ({
  runtimePlatform: '',
  assets: [] as object[],
  launchImageLibraryAsync: vi.fn(async () => device),
}));
const written = vi.hoisted(() => vi.fn());
vi.mock('@/platform/os', () => device);
vi.mock('@/platform/files', () => ({ cacheFolder: () => ({ write: written }) }));
vi.mock('@/platform/images', () => ({
  editToJpeg: async (uri: string) => {
    if (uri.endsWith('broken')) throw new Error('Loading bitmap failed');
    return new Uint8Array(3);
  },
}));
vi.mock('expo-document-picker', () => ({}));
vi.mock('expo-image-picker', () => ({
  UIImagePickerPreferredAssetRepresentationMode: {},
  launchImageLibraryAsync: device.launchImageLibraryAsync,
}));

const jpeg = { mimeType: 'image/jpeg', size: 3 };
test.each([
  ['a photo becomes a JPEG', 'android', 0.85, '相片 1.2.HEIC', 'heic', '相片 1.2.jpg', jpeg],
  ['a GIF still moves', 'android', 0.85, 'wave.gif', 'gif', 'wave.gif', {}],
  ['a photo that it cannot draw stays', 'android', 0.85, 'broken', 'heic', 'broken', {}],
  ['the original stays', 'android', 1, 'raw.heic', 'heic', 'raw.heic', {}],
  ['the picker compresses', 'ios', 0.85, 'kept.heic', 'heic', 'kept.heic', {}],
])('%s on %s at quality %d', async (_, runtimePlatform, quality, fileName, kind, name, told) => {
  written.mockClear();
  const asset = { uri: `file:///copy/${fileName}`, mimeType: `image/${kind}`, size: 9 };
  Object.assign(device, { runtimePlatform, assets: [{ ...asset, fileName, fileSize: 9 }] });
  expect(await pickMedia({ quality })).toEqual([{ ...asset, type: 'image', name, ...told }]);
  expect(written).toHaveBeenCalledTimes('size' in told ? 1 : 0);
  const asked = runtimePlatform === 'ios' ? quality : 1;
  expect(device.launchImageLibraryAsync).toHaveBeenLastCalledWith(
    expect.objectContaining({ quality: asked }),
  );
});
