import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { keepsColors } from '@/platform/highContrast';
import { useTheme } from '@/ui/theme/theme';
import { markColor, type Tone } from '@/ui/theme/tones';

interface Props {
  /** What the dot means, for screen readers. */
  label: string;
  size: number;
  tone?: Tone;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

/** A red dot means that something waits for the user. Dots in other tones show a status. */
export function StatusDot({ label, size, tone = 'error', style, testID }: Props) {
  const backgroundColor = markColor(useTheme().colors, tone);
  const look = { width: size, height: size, borderRadius: size / 2, backgroundColor };
  return (
    <View
      {...keepsColors}
      role="img"
      aria-label={label}
      testID={testID}
      style={[styles.dot, look, style]}
    />
  );
}

const styles = StyleSheet.create({ dot: { pointerEvents: 'none' } });
