import { Ionicons } from '@expo/vector-icons';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { AppPageHeader } from '@/ui/AppPageHeader';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';
import { useGoBack } from '@/ui/useGoBack';

interface Props {
  title: string;
  icon: keyof typeof Ionicons.glyphMap;
  /** Where the back button leads when nothing lies beneath; root tabs have no back button. */
  fallback?: '/(main)' | '/(main)/spaces';
  children?: ReactNode;
  footer?: ReactNode;
}

/** A place that the app already leads to and that has no screen of its own yet. */
export function BareScreen({ title, icon, fallback, children, footer }: Props) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const goBack = useGoBack(fallback);

  return (
    <SafeAreaView edges={['top']} style={[styles.screen, { backgroundColor: colors.bg }]}>
      <AppPageHeader title={title} onBack={fallback && goBack} />
      <View style={styles.body}>
        <Ionicons name={icon} size={40} color={colors.textTertiary} />
        <Text style={[mobileTypography.secondary, { color: colors.textSecondary }]}>
          {t('dl_coming_soon')}
        </Text>
        {children}
      </View>
      {footer}
    </SafeAreaView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  body: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
});
