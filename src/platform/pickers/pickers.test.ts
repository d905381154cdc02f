import { expect, test, vi } from 'vitest';
import { pickMedia } from './index';

const device = vi.hoisted(() => ({ runtimePlatform: '', assets: [] as object[] }));
vi.mock('@/platform/os', () => device);
vi.mock('expo-document-picker', () => ({}));
vi.mock('expo-image-picker', () => ({
  UIImagePickerPreferredAssetRepresentationMode: {},
  requestMediaLibraryPermissionsAsync: async () => ({ granted: true }),
  launchImageLibraryAsync: async () => device,
}));

test.each([
  ['android', 0.85, '相片 1.2.HEIC', 'image/heic', '相片 1.2.jpg', 'image/jpeg'],
  ['android', 0.85, 'shot.png', 'image/png', 'shot.png', 'image/png'],
  ['android', 0.85, 'clip.mp4', 'video/mp4', 'clip.mp4', 'video/mp4'],
  ['android', 1, 'raw.heic', 'image/heic', 'raw.heic', 'image/heic'],
  ['ios', 0.85, 'kept.heic', 'image/heic', 'kept.heic', 'image/heic'],
])(
  'on %s at quality %d, "%s" is named after the bytes that are handed over',
  async (runtimePlatform, quality, fileName, told, name, mimeType) => {
    const assets = [{ uri: 'file:///copy', fileName, mimeType: told, type: told.split('/')[0] }];
    Object.assign(device, { runtimePlatform, assets });
    expect(await pickMedia({ quality })).toMatchObject([{ name, mimeType }]);
  },
);
