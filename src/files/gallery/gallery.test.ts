/*
 * Tests the two models behind the gallery without drawing anything: the pager with its single
 * download, and the picture with its loading, release and repeated attempts. The network module is
 * replaced, so a test can report a lost or restored connection through `network.tell`.
 */
import { expect, test, vi } from 'vitest';
import { createGalleryPager } from './galleryPager';
import { createGalleryPicture, type GalleryImageHandle } from './galleryPicture';

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be created by
 * `vi.hoisted`.
 */
const network = vi.hoisted(() => ({ tell: (_report: { isConnected: boolean }) => {} }));
vi.mock('@/platform/network', () => ({
  getNetworkReport: async () => ({ isConnected: true }),
  subscribeNetwork(listener: typeof network.tell) {
    network.tell = listener;
    return () => {};
  },
}));

const images = ['a', 'b', 'c'].map((name) => ({ key: name, name }));

test('one download runs at a time, and its error stays until the page is turned', async () => {
  const onDownload = vi.fn().mockRejectedValue(new Error('offline'));
  // The start index 7 is beyond the three images and counts as 2, so `c` is downloaded, and
  // turning to 2 changes nothing.
  const gallery = createGalleryPager(7, () => ({ images, onDownload }));
  await Promise.all([gallery.download(), gallery.download()]);
  expect(onDownload.mock.calls).toEqual([[images[2]]]);

  gallery.setZoomed(true);
  expect([gallery.turnTo(2), gallery.turnTo(3)]).toEqual([false, false]);
  expect(gallery.getState()).toMatchObject({ downloading: false, failedName: 'c', zoomed: true });
  gallery.turnTo(1);
  expect(gallery.getState()).toMatchObject({ index: 1, failedName: null, zoomed: false });
});

test('a picture is released once: when its page closes, or on arrival if it is no longer wanted', async () => {
  const released: string[] = [];
  const answers: ((handle: GalleryImageHandle) => void)[] = [];
  const answer = (load: number, uri: string) =>
    answers[load]?.({ uri, release: () => released.push(uri) });
  const picture = createGalleryPicture(() => new Promise((resolve) => answers.push(resolve)));

  const loads = [picture.start(), picture.retry()];
  // The second load has aborted the signal of the first, so `old` is released as soon as it
  // arrives and never becomes the state.
  answer(1, 'new');
  answer(0, 'old');
  await Promise.all(loads);
  expect([picture.getState().uri, ...released]).toEqual(['new', 'old']);
  picture.stop();
  picture.stop();
  expect(released).toEqual(['old', 'new']);
});

test('a picture that failed is tried again on request, and when the network is back', async () => {
  const load = vi.fn().mockRejectedValue(new Error('offline'));
  const picture = createGalleryPicture(load);
  await picture.start();
  await picture.retry();
  expect(picture.getState()).toEqual({ uri: null, failed: true });

  load.mockResolvedValue('uri');
  // The first return starts the third load and clears `failed` at once, so the second return loads
  // nothing.
  for (const isConnected of [false, true, false, true]) network.tell({ isConnected });
  await expect.poll(picture.getState).toEqual({ uri: 'uri', failed: false });
  expect(load).toHaveBeenCalledTimes(3);
});
