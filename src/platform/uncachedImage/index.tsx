import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

interface Props {
  uri: string;
  /** Gets the picture's width divided by its height. */
  onLoad: (ratio: number) => void;
  onError: () => void;
}

/** A picture fitted into its parent, which names it. The device keeps no copy. */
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
