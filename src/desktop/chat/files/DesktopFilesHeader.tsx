import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  leading?: ReactNode;
  title: string;
  path: string;
  /** The buttons at the right end. */
  children: ReactNode;
}

/** Shows the name of the open file or folder. Dragging this header moves the window. */
export function DesktopFilesHeader({ leading, title, path, children }: Props) {
  const styles = useStyles();
  return (
    <View style={[styles.header, !leading && styles.inset]} {...movesWindow}>
      {leading && <View {...keepsWindow}>{leading}</View>}
      <View style={styles.words}>
        <Text role="heading" step="desktop.windowTitle" numberOfLines={1}>
          {visibleName(title)}
        </Text>
        <MiddleEllipsisText step="desktop.caption" tone="secondary">
          {path}
        </MiddleEllipsisText>
      </View>
      <View style={styles.buttons} {...keepsWindow}>
        {children}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  header: {
    height: desktopControlMetrics.headerHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 6,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.groupedSeparator,
  },
  inset: { paddingLeft: 16 },
  words: { flex: 1, minWidth: 0 },
  buttons: { flexDirection: 'row' },
}));
