import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

export interface MessageGalleryImage {
  key: string;
  name: string;
  path?: string;
}

export interface GalleryInputs<Image> {
  images: readonly Image[];
  /** Downloads the picture. Without this function, there is no download button. */
  onDownload?: (image: Image) => unknown;
}

interface GalleryState {
  /** May be too high for a list that has become shorter; see `withinList`. */
  index: number;
  zoomed: boolean;
  downloading: boolean;
  failedName: string | null;
}

export const withinList = (index: number, { length }: readonly unknown[]): number =>
  Math.max(0, Math.min(length - 1, index));

/** The model of a gallery: the picture in view, and its download. */
export function createGalleryPager<Image extends MessageGalleryImage>(
  initialIndex: number,
  inputs: () => GalleryInputs<Image>,
) {
  const store = createStore<GalleryState>(() => ({
    index: initialIndex,
    zoomed: false,
    downloading: false,
    failedName: null,
  }));
  const current = () => withinList(store.getState().index, inputs().images);

  return {
    ...readable(store),

    /** Returns whether the page has changed. */
    turnTo(index: number): boolean {
      if (index === current() || !inputs().images[index]) return false;
      store.setState({ index, zoomed: false, failedName: null });
      return true;
    },

    setZoomed(zoomed: boolean): void {
      if (zoomed !== store.getState().zoomed) store.setState({ zoomed });
    },

    async download(): Promise<void> {
      const { images, onDownload } = inputs();
      const image = images[current()];
      if (store.getState().downloading || !image || !onDownload) return;
      store.setState({ downloading: true, failedName: null });
      try {
        await onDownload(image);
      } catch {
        store.setState({ failedName: image.name });
      }
      store.setState({ downloading: false });
    },
  };
}
