import { useState } from 'react';
import { Image } from 'react-native';
import type { Zoom } from '@/platform/images/types';
import { useTheme } from '@/ui/theme/theme';
import type { Size } from './imageBackdrop';
import { VisiblePart } from './VisiblePart';

/** An iPhone loads no more pixels than a view has room for. So the view is this many times larger, and scaled down. */
const ENLARGEMENT = 4;

interface Props extends Size {
  uri: string;
  /** Undefined until the first gesture has ended. */
  zoom?: Zoom;
  onNaturalSize: (size: Size) => void;
}

/**
 * Loads a picture with all its pixels, and covers the smaller copy that a phone loads by itself. This is only for the
 * picture that the person is zooming: an Android phone has no memory for several large ones.
 */
export function AllPixels({ zoom, ...picture }: Props) {
  const { uri, width, height, onNaturalSize } = picture;
  const { bg } = useTheme().colors;
  const [isDrawn, setIsDrawn] = useState(false);
  const [isTooLarge, setIsTooLarge] = useState(false);
  if (isTooLarge) return zoom ? <VisiblePart {...picture} zoom={zoom} /> : null;
  return (
    <Image
      source={{ uri }}
      resizeMode="contain"
      resizeMethod="none"
      fadeDuration={0}
      onLoad={({ nativeEvent: { source } }) => {
        setIsDrawn(true);
        onNaturalSize(source);
      }}
      // Either the phone's memory can't hold the picture, or Android refuses to draw it, because it takes more than 100 MB
      // (25 million pixels). React Native catches this refusal, and reports it here.
      onError={() => setIsTooLarge(true)}
      style={{
        position: 'absolute',
        top: 0,
        left: 0,
        width: width * ENLARGEMENT,
        height: height * ENLARGEMENT,
        transform: [{ scale: 1 / ENLARGEMENT }],
        transformOrigin: 'top left',
        // The smaller copy must not shine through a transparent picture.
        backgroundColor: isDrawn ? bg : undefined,
      }}
    />
  );
}
