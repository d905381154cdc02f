import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { Size } from './imageBackdrop';

/** Fills the available space. The content is drawn when the size is known. */
export function MeasuredArea({ children }: { children: (size: Size) => ReactNode }) {
  const [size, setSize] = useState<Size>();
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => {
        // In a browser, a covered screen has the size 0, which is ignored.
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
