import { expect, it } from 'vitest';
import { extractClipboardImageFiles } from '@/model/message/clipboardImages';

it('gives every pasted picture a different name, except for a HEIC photo, which keeps its name', () => {
  const item = (name: string, type: string) => ({
    kind: 'file',
    type,
    getAsFile: () => new File(['abc'], name, { type }),
  });
  const items = [
    item('image.png', 'image/png'),
    { kind: 'string', type: 'text/html', getAsFile: () => null },
    item('', 'image/svg+xml'),
    item('IMG_1.HEIC', 'image/heic'),
  ];
  const files = extractClipboardImageFiles(
    { items: items as unknown as DataTransferItemList },
    1000,
    () => 'r',
  );
  expect(files.map((file) => file.name)).toEqual([
    'pasted_image_1000_r_1.png',
    'pasted_image_1000_r_2.svg',
    'IMG_1.HEIC',
  ]);
  expect(files[0]).toMatchObject({ type: 'image/png', size: 3 });
  expect(extractClipboardImageFiles(null)).toEqual([]);
});
