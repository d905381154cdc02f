import { StyleSheet, Text, View } from 'react-native';
import { countBadgeText } from './countBadgeText';
import { useTheme } from './theme';

export function UnreadCountBadge({ count }: { count: number }) {
  const { colors } = useTheme();
  const text = countBadgeText(count);
  if (!text) return null;
  return (
    <View style={[styles.badge, { backgroundColor: colors.error }]}>
      <Text style={styles.text} maxFontSizeMultiplier={1}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  badge: {
    minWidth: 18,
    height: 18,
    borderRadius: 9,
    paddingHorizontal: 5,
    alignItems: 'center',
    justifyContent: 'center',
    flexShrink: 0,
  },
  text: {
    color: '#ffffff',
    fontSize: 11,
    lineHeight: 14,
    fontWeight: '700',
    fontVariant: ['tabular-nums'],
  },
});
