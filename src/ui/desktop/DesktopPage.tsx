import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { desktopControlMetrics } from './desktopTokens';
import { keepsWindow, movesWindow } from './windowDrag';
import { desktopNarrowColumn, desktopPageColumn } from './workspaceMetrics';

interface HeaderProps {
  title: string;
  subtitle?: string;
  /** For a page with a form or a short list. */
  narrow?: boolean;
  onBack?: () => void;
  /** The back button's name for screen readers. "Back" by default. */
  backLabel?: string;
  /** Shown in place of the back button when there is no `onBack`. */
  leading?: ReactNode;
  /** Controls at the end of the bar. */
  actions?: ReactNode;
}

interface PageProps extends HeaderProps {
  /** Stays in view above the scrolling content. */
  notice?: ReactNode;
  children: ReactNode;
  testID?: string;
}

/** A page of the desktop's workspace: a header bar above one scrolling column. */
export function DesktopPage({ notice, children, testID, ...header }: PageProps) {
  const styles = useStyles();
  return (
    <View style={styles.page} testID={testID}>
      <DesktopPageHeader {...header} />
      {notice}
      <ScrollView
        contentContainerStyle={[styles.column, header.narrow && desktopNarrowColumn]}
        keyboardShouldPersistTaps="handled"
      >
        {children}
      </ScrollView>
    </View>
  );
}

export function DesktopPageHeader(props: HeaderProps) {
  const { title, subtitle, narrow, onBack, backLabel, ...bar } = props;
  const styles = useStyles();
  const leading = onBack ? (
    <HeaderBackButton accessibilityLabel={backLabel} onPress={onBack} testID="desktop-page-back" />
  ) : (
    bar.leading
  );
  return (
    <View {...movesWindow} style={styles.header}>
      <View style={[styles.bar, narrow && desktopNarrowColumn]}>
        {leading && (
          <View {...keepsWindow} style={styles.buttons}>
            {leading}
          </View>
        )}
        <View style={styles.words}>
          <Text role="heading" step="desktop.windowTitle" numberOfLines={1}>
            {title}
          </Text>
          {subtitle ? (
            <Text step="desktop.caption" tone="muted" numberOfLines={1}>
              {subtitle}
            </Text>
          ) : null}
        </View>
        {bar.actions && (
          <View {...keepsWindow} style={styles.buttons}>
            {bar.actions}
          </View>
        )}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  header: {
    minHeight: desktopControlMetrics.headerHeight,
    justifyContent: 'center',
    // Keeps the bar equally high with and without a button in it.
    paddingVertical: 3,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
  },
  bar: { ...desktopPageColumn, flexDirection: 'row', alignItems: 'center', gap: 8 },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  words: { flex: 1, minWidth: 0 },
  column: { ...desktopPageColumn, gap: 16, paddingTop: 16, paddingBottom: 40 },
}));
