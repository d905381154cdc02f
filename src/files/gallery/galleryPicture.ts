import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { onNetworkReturn } from '@/platform/onNetworkReturn';

/** A loaded picture, for example an object URL, that uses memory until it is released. */
export interface GalleryImageHandle {
  uri: string;
  release(): void;
}

/** `signal` is aborted when the picture is no longer needed. */
export type LoadGalleryImage<Image> = (
  image: Image,
  signal: AbortSignal,
) => Promise<string | GalleryImageHandle>;

/** Calls the listener whenever pictures can be loaded again, until the returned function is called. */
export type OnReconnect = (listener: () => void) => () => void;

interface PictureState {
  uri: string | null;
  failed: boolean;
}

/** The model of one page's picture: loads it, tries again after a failure, and releases it. */
export function createGalleryPicture(
  load: (signal: AbortSignal) => Promise<string | GalleryImageHandle>,
  onReconnect: OnReconnect = onNetworkReturn,
) {
  const store = createStore<PictureState>(() => ({ uri: null, failed: false }));
  let controller: AbortController | undefined;
  let stopListening = () => {};

  async function retry(): Promise<void> {
    controller?.abort();
    controller = new AbortController();
    const { signal } = controller;
    store.setState({ uri: null, failed: false });
    try {
      const loaded = await load(signal);
      const handle = typeof loaded === 'string' ? { uri: loaded, release() {} } : loaded;
      if (signal.aborted) return handle.release();
      signal.addEventListener('abort', () => handle.release());
      store.setState({ uri: handle.uri });
    } catch {
      if (!signal.aborted) store.setState({ failed: true });
    }
  }

  return {
    ...readable(store),
    retry,
    start(): Promise<void> {
      // After a lost connection, failed pictures are loaded again without a press on each of them.
      stopListening = onReconnect(() => store.getState().failed && void retry());
      return retry();
    },
    stop(): void {
      stopListening();
      controller?.abort();
    },
    /** Called when the loaded picture can't be drawn. */
    fail: () => store.setState({ failed: true }),
  };
}

const SVG_NAME = /\.svg(?:[?#]|$)/i;

export const isSvgPicture = (name: string, uri: string): boolean =>
  SVG_NAME.test(name) || SVG_NAME.test(uri) || /^data:image\/svg\+xml[;,]/i.test(uri);
