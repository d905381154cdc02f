import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import { Logo } from '@/ui/Logo';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

/** The product's mark in its frame, and its name. */
export function Brand() {
  const { t } = useTranslation();
  const { colors, isDark } = useTheme();
  const tile = { backgroundColor: isDark ? colors.surface : colors.bg, borderColor: colors.border };
  return (
    <View style={styles.row}>
      <View aria-hidden style={[styles.tile, tile]}>
        <Logo size={26} />
      </View>
      <Text style={[mobileTypography.navigationTitle, { color: colors.text }]}>
        {t('app_name')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  tile: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 13,
    boxShadow: '0px 4px 14px rgba(79, 70, 229, 0.14)',
  },
});
