import Ionicons from '@expo/vector-icons/Ionicons';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import type { IconName } from './HeaderIconButton';
import { useTheme } from './theme';
import { mobileTypography } from './typography';

interface Props {
  icon: IconName;
  title?: string;
  text: string;
  /** What can be done about it. */
  children?: ReactNode;
}

/** Fills a place that has nothing else to show, and says why. */
export function Notice({ icon, title, text, children }: Props) {
  const { colors } = useTheme();
  return (
    <View style={styles.notice}>
      <View style={[styles.mark, { backgroundColor: colors.surfaceHover }]}>
        <Ionicons aria-hidden name={icon} size={28} color={colors.textSecondary} />
      </View>
      {title && (
        <Text role="heading" style={[styles.title, { color: colors.text }]}>
          {title}
        </Text>
      )}
      <Text style={[styles.text, { color: colors.textSecondary }]}>{text}</Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 32 },
  mark: {
    width: 64,
    height: 64,
    borderRadius: 32,
    marginBottom: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { ...mobileTypography.sectionTitle, textAlign: 'center' },
  text: { ...mobileTypography.secondary, maxWidth: 360, textAlign: 'center' },
});
