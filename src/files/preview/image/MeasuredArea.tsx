import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { Size } from './imageBackdrop';

/** Fills its place, and draws once it knows how large that is. */
export function MeasuredArea({ children }: { children: (size: Size) => ReactNode }) {
  const [size, setSize] = useState<Size>();
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => {
        // A browser measures a screen beneath another one as nothing.
        if (layout.width > 0 && layout.height > 0) {
          setSize({ width: layout.width, height: layout.height });
        }
      }}
      style={styles.area}
    >
      {size && children(size)}
    </View>
  );
}

const styles = StyleSheet.create({ area: { flex: 1, overflow: 'hidden' } });
