import { expect, test } from 'vitest';
import { pastedFiles } from './usePastedFiles';

test('pictures, other files and folders are taken from a paste, but not the picture of a copied table', () => {
  const item = (file: File) => ({
    kind: 'file',
    type: file.type,
    getAsFile: () => file,
    webkitGetAsEntry: () => ({ name: file.name, isDirectory: file.name === 'src' }),
  });
  const items = [
    new File(['ab'], '报告.pdf', { type: 'application/pdf' }),
    new File(['x'], 'image.png', { type: 'image/png' }),
    new File([], 'src'),
  ].map(item);
  const paste = (text = '') =>
    pastedFiles({ items, getData: () => text } as unknown as DataTransfer);
  const { files, folders } = paste();
  expect(files.map(({ name }) => name)).toEqual([
    expect.stringMatching(/^pasted_image_.*\.png$/),
    '报告.pdf',
  ]);
  expect(folders).toMatchObject([{ name: 'src' }]);
  expect(paste('name\tprice\ntea\t12')).toEqual({ files: [], folders: [] });
  expect(paste('报告.pdf\rimage.png\rsrc').files).toHaveLength(2);
});
