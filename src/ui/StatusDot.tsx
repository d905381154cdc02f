import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useTheme } from './theme';

interface Props {
  /** What the dot says to somebody who cannot see it. */
  label: string;
  size: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

/** Says that something waits for the user. */
export function StatusDot({ label, size, style, testID }: Props) {
  const { colors } = useTheme();
  const shape = { width: size, height: size, borderRadius: size / 2 };
  return (
    <View
      role="img"
      aria-label={label}
      testID={testID}
      style={[styles.dot, shape, { backgroundColor: colors.error }, style]}
    />
  );
}

const styles = StyleSheet.create({ dot: { pointerEvents: 'none' } });
