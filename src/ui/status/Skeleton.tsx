import {
  type DimensionValue,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { AnimatedView, cssAnimation } from '@/platform/animatedView';
import { useTheme } from '@/ui/theme/theme';

export interface SkeletonLineProps {
  width?: DimensionValue;
  height?: number;
  style?: StyleProp<ViewStyle>;
}

export function SkeletonLine({ width = '100%', height = 14, style }: SkeletonLineProps) {
  const { isDark, colors } = useTheme();
  // On a dark page, the light grey would be glaring.
  const backgroundColor = isDark ? colors.surfaceHover : '#e5e5e5';
  return (
    <AnimatedView
      aria-hidden
      style={[pulse, { width, height, borderRadius: height / 2, backgroundColor }, style]}
    />
  );
}

/** The placeholder for a row of a list. */
export function SessionSkeleton() {
  return (
    <View style={styles.row}>
      <SkeletonLine width={40} height={40} style={{ borderRadius: 20 }} />
      <View style={styles.lines}>
        <SkeletonLine width="60%" height={12} />
        <SkeletonLine width="40%" height={10} />
      </View>
    </View>
  );
}

/** The placeholder for a conversation: a question and two answers. */
export function ChatSkeleton() {
  return (
    <View style={styles.chat}>
      <SkeletonLine width="70%" height={36} style={[styles.bubble, styles.own]} />
      <SkeletonLine width="85%" height={60} style={styles.bubble} />
      <SkeletonLine width="50%" height={36} style={styles.bubble} />
    </View>
  );
}

const pulse = cssAnimation({
  animationName: { from: { opacity: 0.3 }, to: { opacity: 1 } },
  animationDuration: 800,
  animationTimingFunction: 'ease-in-out',
  animationIterationCount: 'infinite',
  animationDirection: 'alternate',
});

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', padding: 12, gap: 12 },
  lines: { flex: 1, gap: 6 },
  chat: { padding: 16, gap: 12 },
  bubble: { borderRadius: 18, marginHorizontal: 16, alignSelf: 'flex-start' },
  own: { alignSelf: 'flex-end' },
});
