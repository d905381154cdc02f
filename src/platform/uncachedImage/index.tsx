import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

interface Props {
  uri: string;
  /** Gets the picture's width divided by its height. */
  onLoad: (ratio: number) => void;
  onError: () => void;
}

/**
 * A picture of which the device keeps no copy. The picture fills its parent. It has no name for screen
 * readers, because the parent has one.
 */
export function UncachedImage({ uri, onLoad, onError }: Props) {
  return (
    <Image
      source={{ uri }}
      accessibilityLabel=""
      cachePolicy="none"
      contentFit="contain"
      onLoad={({ source }) => onLoad(source.width / source.height)}
      onError={onError}
      style={StyleSheet.absoluteFill}
    />
  );
}
