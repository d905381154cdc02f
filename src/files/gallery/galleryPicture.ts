import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { onNetworkReturn } from '@/platform/onNetworkReturn';

/** A picture that holds on to something until it is released. */
export interface GalleryImageHandle {
  uri: string;
  release(): void;
}

/** The signal fires when nobody needs the picture any more. */
export type LoadGalleryImage<Image> = (
  image: Image,
  signal: AbortSignal,
) => Promise<string | GalleryImageHandle>;

/** Calls back when whatever holds the pictures can be reached again; gives the end of that. */
export type OnReturn = (listener: () => void) => () => void;

interface PictureState {
  uri: string | null;
  failed: boolean;
}

/** The picture of one page, from its loading to its release. */
export function createGalleryPicture(
  load: (signal: AbortSignal) => Promise<string | GalleryImageHandle>,
  onReturn: OnReturn = onNetworkReturn,
) {
  const store = createStore<PictureState>(() => ({ uri: null, failed: false }));
  let need: AbortController | undefined;
  let stopListening = () => {};

  async function retry(): Promise<void> {
    need?.abort();
    need = new AbortController();
    const { signal } = need;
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
      // What failed for want of a connection is not left to be pressed, picture by picture.
      stopListening = onReturn(() => store.getState().failed && void retry());
      return retry();
    },
    stop(): void {
      stopListening();
      need?.abort();
    },
    /** What was loaded cannot be drawn. */
    fail: () => store.setState({ failed: true }),
  };
}

const SVG_NAME = /\.svg(?:[?#]|$)/i;

export const isSvgPicture = (name: string, uri: string): boolean =>
  SVG_NAME.test(name) || SVG_NAME.test(uri) || /^data:image\/svg\+xml[;,]/i.test(uri);
