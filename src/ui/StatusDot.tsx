import { type StyleProp, View, type ViewStyle } from 'react-native';
import { themedStyles } from './themedStyles';

interface Props {
  /** What the dot says to somebody who cannot see it. */
  label: string;
  size: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

/** Says that something waits for the user. */
export function StatusDot({ label, size, style, testID }: Props) {
  const styles = useStyles();
  const shape = { width: size, height: size, borderRadius: size / 2 };
  return <View role="img" aria-label={label} testID={testID} style={[styles.dot, shape, style]} />;
}

const useStyles = themedStyles((colors) => ({
  dot: { pointerEvents: 'none', backgroundColor: colors.error },
}));
