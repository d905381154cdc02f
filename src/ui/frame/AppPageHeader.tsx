import type { ReactElement, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Text, type TextProps } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { HeaderBackButton } from './HeaderBackButton';

export interface AppPageHeaderProps {
  /** An element takes the place of the heading. */
  title: string | ReactElement;
  titleProps?: Pick<TextProps, 'ellipsizeMode' | 'style'>;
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
  titleProps,
  onBack,
  leading,
  trailing,
  compact = false,
  showsConnectivityStatus = false,
  connectivityStatus,
}: AppPageHeaderProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const disconnected = showsConnectivityStatus && connectivityStatus === 'disconnected';
  return (
    <View style={styles.bar}>
      <View style={styles.slot}>{onBack ? <HeaderBackButton onPress={onBack} /> : leading}</View>
      {typeof title !== 'string' ? (
        title
      ) : (
        <Text
          role="heading"
          numberOfLines={1}
          step="navigationTitle"
          centred
          ellipsizeMode={titleProps?.ellipsizeMode}
          style={[styles.title, compact && styles.compactTitle, titleProps?.style]}
        >
          {disconnected ? t('app_header_disconnected', { title }) : title}
        </Text>
      )}
      <View style={styles.slot}>{trailing}</View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    height: 48,
    flexDirection: 'row',
    alignItems: 'center',
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.bg,
  },
  slot: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  title: { flex: 1 },
  compactTitle: { fontSize: 14, lineHeight: 19 },
}));
