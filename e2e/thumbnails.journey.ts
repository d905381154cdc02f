/*
 * Tests the thumbnail cache in a real page, without the app's own screens. `addThumbnailCache`
 * bundles the module and puts it into the page as a global, and `drawThumbnail` calls it there and
 * measures the result. A reload removes the global but not the stored thumbnails, so the module
 * has to be added again each time.
 */
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type * as thumbnailCache from '@/sync/previews/imagePreviewCache';
import { phoneApp } from './support/app';

/**
 * Declares just the type. The value exists in the page, where esbuild's `globalName` creates it.
 */
declare const thumbnails: typeof thumbnailCache;

const openApp = phoneApp();
const source = new URL('../src/sync/previews/imagePreviewCache.ts', import.meta.url);

async function addThumbnailCache(page: Page): Promise<void> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(source)],
    bundle: true,
    write: false,
    globalName: 'thumbnails',
  });
  await page.addScriptTag({ content: outputFiles[0]?.text });
}

/**
 * Loads the thumbnail of a file with the base64 content `data`, and returns the address, size and colour of
 * the drawn thumbnail. Without `data`, only a stored thumbnail can be loaded.
 */
const drawThumbnail = (page: Page, cacheKey: string, data?: string) =>
  page.evaluate(
    async ({ cacheKey, data }) => {
      const uri = await thumbnails.loadNativeImagePreview({
        cacheKey,
        svg: cacheKey.endsWith('.svg'),
        maxSize: 1e6,
        // The whole file comes as one chunk, with its length in decoded bytes. Without `data`, the
        // chunk is empty-handed and loading can't be completed from it.
        readChunk: async () => ({ data, length: data && atob(data).length }),
      });
      const image = Object.assign(new Image(), { src: uri });
      await image.decode();
      const canvas = new OffscreenCanvas(1, 1).getContext('2d');
      // Shrinks the picture to a single pixel, whose colour is then compared.
      canvas?.drawImage(image, 0, 0, 1, 1);
      const colour = [...(canvas?.getImageData(0, 0, 1, 1).data ?? [])];
      return { uri, width: image.naturalWidth, height: image.naturalHeight, colour };
    },
    { cacheKey, data },
  );

test('a picture gets a stored thumbnail of width 960 with a white background', async () => {
  const { page } = await openApp();
  await addThumbnailCache(page);
  const transparent = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 2000, height: 500 });
    return canvas.toDataURL().split(',')[1];
  });
  // 2000 × 500 is scaled by 0.48 to 960 × 240. The source is transparent, so the white comes from
  // the thumbnail.
  const thumbnail = { width: 960, height: 240, colour: [255, 255, 255, 255] };
  expect(await drawThumbnail(page, 'm:/a.png', transparent)).toMatchObject(thumbnail);

  await page.reload();
  await addThumbnailCache(page);
  expect(await drawThumbnail(page, 'm:/a.png')).toMatchObject(thumbnail);

  await page.evaluate(() => thumbnails.clearNativeImagePreviewCache());
  await page.reload();
  await addThumbnailCache(page);
  await expect(drawThumbnail(page, 'm:/a.png')).rejects.toThrow('preview_incomplete');
});

test('an SVG is drawn in its own size, and runs no script when it is opened in a tab', async () => {
  const { page } = await openApp();
  await addThumbnailCache(page);
  // The size has to come from `width` and `height`, not from the 4 × 2 of the `viewBox`. The
  // rectangle fills that box, which starts at 5, so the picture is red all over.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20" viewBox="5 5 4 2">
    <rect x="5" y="5" width="4" height="2" fill="#f00"/>
    <script>localStorage.setItem('reached', 'yes')</script></svg>`;
  const drawn = await drawThumbnail(page, 'm:/a.svg', btoa(svg));
  expect(drawn).toMatchObject({ width: 40, height: 20, colour: [255, 0, 0, 255] });

  // Browsers run no scripts in an SVG shown as an image, so it has to be opened as a page of its
  // own.
  const tab = await page.context().newPage();
  await tab.goto(drawn.uri);
  expect(await tab.evaluate(() => localStorage.getItem('reached'))).toBeNull();
});
