import { expect, test } from 'vitest';
import { pastedFiles } from './usePastedFiles';

test('a paste brings pictures, other files and folders, but not the picture of a copied table', () => {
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
  const paste = (types: string[]) => pastedFiles({ types, items } as unknown as DataTransfer);
  const { files, folders } = paste(['Files']);
  expect(files.map(({ name }) => name)).toEqual([
    expect.stringMatching(/^pasted_image_.*\.png$/),
    '报告.pdf',
  ]);
  expect(folders).toMatchObject([{ name: 'src' }]);
  expect(paste(['text/plain', 'text/html', 'Files'])).toEqual({ files: [], folders: [] });
});
