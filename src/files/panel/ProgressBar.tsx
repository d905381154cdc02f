/*
 * Draws a bar two units high that fills `pct` percent of the width and tells screen readers the
 * same number.
 */
import { StyleSheet, View } from 'react-native';

export function ProgressBar({ pct, color }: { pct: number; color: string }) {
  return (
    <View role="progressbar" aria-valuenow={pct} aria-valuemin={0} aria-valuemax={100}>
      <View style={[styles.fill, { width: `${pct}%`, backgroundColor: color }]} />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { height: 2, borderRadius: 1 } });
