/*
 * Lays out the top bar that the folder view and the file preview share. From left to right it
 * holds an optional back button, the title with an optional mark and the path below it, and then
 * the caller's action buttons. The words take the space that the buttons leave, and long texts are
 * shortened.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { HeadEllipsisText } from '@/ui/text/HeadEllipsisText';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  title: string;
  /** Shown beside the title. */
  mark?: ReactNode;
  /**
   * An empty path draws no second line, just like a missing one.
   */
  path?: string;
  /**
   * If missing, the bar gets a left padding of 16, so that the title doesn't touch the edge.
   */
  onBack?: () => void;
  children: ReactNode;
}

export function PanelHeader({ title, mark, path, onBack, children }: Props) {
  const styles = useStyles();
  return (
    <View style={[styles.bar, !onBack && styles.withoutBack]}>
      {onBack && <HeaderBackButton onPress={onBack} />}
      <View style={styles.words}>
        <View style={styles.titleLine}>
          <MiddleEllipsisText role="heading" step="navigationTitle" style={styles.title}>
            {title}
          </MiddleEllipsisText>
          {mark}
        </View>
        {path ? (
          <HeadEllipsisText step="metadata" tone="muted" testID="file-browser-path">
            {path}
          </HeadEllipsisText>
        ) : null}
      </View>
      {children}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    paddingRight: 6,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  withoutBack: { paddingLeft: 16 },
  words: { flex: 1, marginRight: 4 },
  titleLine: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flexShrink: 1 },
}));
