import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import { HeaderBackButton } from './HeaderBackButton';
import { useTheme } from './theme';
import { mobileTypography } from './typography';

export interface AppPageHeaderProps {
  title: string;
  onBack?: () => void;
  /** Takes the place of the back button on screens without one. */
  leading?: ReactNode;
  trailing?: ReactNode;
  compact?: boolean;
  /** Whether the title reports a lost connection. */
  showsConnectivityStatus?: boolean;
  connectivityStatus?: string;
}

export function AppPageHeader({
  title,
  onBack,
  leading,
  trailing,
  compact = false,
  showsConnectivityStatus = false,
  connectivityStatus,
}: AppPageHeaderProps) {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const disconnected = showsConnectivityStatus && connectivityStatus === 'disconnected';
  return (
    <View style={[styles.bar, { backgroundColor: colors.bg, borderBottomColor: colors.border }]}>
      <View style={styles.slot}>{onBack ? <HeaderBackButton onPress={onBack} /> : leading}</View>
      <Text
        role="heading"
        numberOfLines={1}
        style={[compact ? styles.compactTitle : styles.title, { color: colors.text }]}
      >
        {disconnected ? t('app_header_disconnected', { title }) : title}
      </Text>
      <View style={styles.slot}>{trailing}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    height: 48,
    flexDirection: 'row',
    alignItems: 'center',
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  slot: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  title: { ...mobileTypography.navigationTitle, flex: 1, textAlign: 'center' },
  compactTitle: { fontSize: 14, lineHeight: 19, fontWeight: '600', flex: 1, textAlign: 'center' },
});
