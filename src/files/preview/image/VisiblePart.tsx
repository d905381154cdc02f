import { useEffect, useState } from 'react';
import { Image } from 'react-native';
import { keyedQueue } from '@/model/async/keyedQueue';
import { drawZoomed } from '@/platform/images';
import type { Zoom } from '@/platform/images/types';
import { useTheme } from '@/ui/theme/theme';
import type { Size } from './imageBackdrop';

interface Props extends Size {
  uri: string;
  /** Where the last gesture has left the picture. */
  zoom: Zoom;
  onNaturalSize: (size: Size) => void;
}

/**
 * Covers the smaller copy of a picture that Android can't draw as a whole. After each gesture, the part in view is drawn
 * again, with as many pixels as the screen has.
 */
export function VisiblePart({ uri, width, height, zoom, onNaturalSize }: Props) {
  const { bg } = useTheme().colors;
  // Only one part is drawn at a time, because that takes up to 100 MB of memory.
  const [drawing] = useState(() => keyedQueue());
  const [parts, setParts] = useState<readonly { uri: string; zoom: Zoom; count: number }[]>([]);

  useEffect(() => {
    let isLatest = true;
    async function draw() {
      const drawn = isLatest ? await drawZoomed(uri, { width, height, ...zoom }, bg) : null;
      if (!drawn || !isLatest) return;
      onNaturalSize(drawn.pictureSize);
      // The last part stays below the new one, because a view needs a moment to show a new picture.
      setParts((shown) => [
        ...shown.slice(-1),
        { uri: drawn.uri, zoom, count: (shown.at(-1)?.count ?? 0) + 1 },
      ]);
    }
    // If this fails, the smaller copy stays in view.
    drawing.run('part', draw).catch(() => {});
    return () => {
      isLatest = false;
    };
  }, [uri, width, height, zoom, bg, onNaturalSize, drawing]);

  return parts.map(({ uri, zoom: { scale, x, y }, count }) => (
    <Image
      key={count}
      source={{ uri }}
      resizeMethod="none"
      fadeDuration={0}
      style={{
        position: 'absolute',
        top: 0,
        left: 0,
        width,
        height,
        // Undoes the zoom of the view around it, because the part is drawn as it appears on the screen.
        transform: [{ scale: 1 / scale }, { translateX: -x }, { translateY: -y }],
      }}
      testID="preview-visible-part"
    />
  ));
}
