/*
 * Shows a count as a small coloured badge, or nothing if `countBadgeText` returns an empty result
 * for it.
 */
import { View } from 'react-native';
import { keepsColors } from '@/platform/highContrast';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { countBadgeText } from './countBadgeText';

export function UnreadCountBadge({ count }: { count: number }) {
  const styles = useStyles();
  const text = countBadgeText(count);
  if (!text) return null;
  return (
    <View {...keepsColors} style={styles.badge}>
      <Text tone="onColor" style={styles.text} maxFontSizeMultiplier={1}>
        {text}
      </Text>
    </View>
  );
}

/**
 * The radius is half the height, so short text gives a circle and longer text a pill. The height
 * is fixed, which is why the text doesn't grow with the system's font size.
 */
const useStyles = themedStyles((colors) => ({
  badge: {
    minWidth: 18,
    height: 18,
    borderRadius: 9,
    paddingHorizontal: 5,
    alignItems: 'center',
    justifyContent: 'center',
    flexShrink: 0,
    backgroundColor: colors.error,
  },
  text: {
    fontSize: 11,
    lineHeight: 14,
    fontWeight: '700',
    fontVariant: ['tabular-nums'],
  },
}));
