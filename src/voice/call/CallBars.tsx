import { StyleSheet, View, type ViewStyle } from 'react-native';
import Animated, { type CSSStyle } from 'react-native-reanimated';

interface Props {
  color: string;
  width: number;
  gap: number;
  /** Height, opacity and motion of the bar with this number, from 0 to 4. */
  bar(index: number): CSSStyle<ViewStyle>;
}

/** Five bars that show a voice. */
export function CallBars({ color, width, gap, bar }: Props) {
  return (
    <View style={[styles.row, { gap }]}>
      {[0, 1, 2, 3, 4].map((index) => (
        <Animated.View
          key={index}
          style={[{ width, borderRadius: width / 2, backgroundColor: color }, bar(index)]}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ row: { flexDirection: 'row', alignItems: 'center' } });
