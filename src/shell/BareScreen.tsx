import type { Href } from 'expo-router';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import type { PlainMessageKey } from '@/i18n/keys';
import { AppPageHeader } from '@/shell/tabs/AppPageHeader';
import { MobileRootTabBar } from '@/shell/tabs/MobileRootTabBar';
import type { MobileRootTab } from '@/shell/tabs/mobileRootTab';
import type { IconName } from '@/ui/HeaderIconButton';
import { Notice } from '@/ui/Notice';
import { useTheme } from '@/ui/theme';
import { useGoBack } from '@/ui/useGoBack';

interface Props {
  title: PlainMessageKey;
  icon: IconName;
  /** Says what is missing here. */
  text: PlainMessageKey;
  /** The screen belongs to this tab and shows the bar. */
  tab?: MobileRootTab;
  /** Where the back button leads when nothing lies beneath; root tabs have no back button. */
  fallback?: Href;
  trailing?: ReactNode;
  children?: ReactNode;
  testID?: string;
}

/** A place that the app already leads to and that has no screen of its own yet. */
export function BareScreen({
  title,
  icon,
  text,
  tab,
  fallback,
  trailing,
  children,
  testID,
}: Props) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const goBack = useGoBack(fallback);

  return (
    <SafeAreaView
      edges={['top']}
      testID={testID}
      style={[styles.fill, { backgroundColor: colors.bg }]}
    >
      <AppPageHeader
        title={t(title)}
        onBack={fallback ? goBack : undefined}
        trailing={trailing}
        showsConnectivityStatus={!fallback}
      />
      <View role="main" style={styles.fill}>
        <Notice icon={icon} text={t(text)}>
          {children}
        </Notice>
      </View>
      {tab && <MobileRootTabBar active={tab} />}
    </SafeAreaView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
