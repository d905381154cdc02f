import { StyleSheet, View, type ViewProps } from 'react-native';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import type { useDesktopContextMenu } from '@/ui/desktop/menu/useDesktopContextMenu';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  title: string;
  /** The title is the session's own, not the placeholder. */
  hasTitle: boolean;
  contextMenuBindings: ReturnType<typeof useDesktopContextMenu>['bindings'];
}

export function DesktopPersonalChatHeader({ title, hasTitle, contextMenuBindings }: Props) {
  const styles = useStyles();
  return (
    <View {...(movesWindow as ViewProps)} style={styles.bar}>
      <View
        {...(keepsWindow as ViewProps)}
        {...(contextMenuBindings as object)}
        tabIndex={0}
        style={styles.title}
        testID="desktop-chat-title"
      >
        <Text
          role="heading"
          step="desktop.windowTitle"
          tone={hasTitle ? 'primary' : 'secondary'}
          numberOfLines={1}
          style={styles.words}
        >
          {title}
        </Text>
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    height: desktopControlMetrics.headerHeight,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.bg,
  },
  title: {
    maxWidth: '100%',
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  words: { fontWeight: '400' },
}));
