/*
 * Draws the bar above a chat, with the title first and, while there is an obstacle, its status
 * after it. The bar itself moves the window; the title and the retry button opt out of that, so
 * that they can be clicked. The component keeps no state: the caller decides the title, the
 * obstacle and the menu's bindings.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View, type ViewProps } from 'react-native';
import { type ChatObstacle, obstacleText } from '@/chat/session/obstacle';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import type { useDesktopContextMenu } from '@/ui/desktop/menu/useDesktopContextMenu';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { Icon } from '@/ui/Icon';
import { reloadLists } from '@/ui/status/UnknownList';
import { Text } from '@/ui/Text';
import { SHRINKS_FIRST } from '@/ui/text/shrinksFirst';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  /**
   * The caller has already put in the placeholder where it is needed. `hasTitle` then changes only
   * the tone.
   */
  title: string;
  /** Whether the title is the session's own, and not the placeholder. */
  hasTitle: boolean;
  /** What the chat is waiting for, such as an offline machine. */
  obstacle: ChatObstacle | null;
  /**
   * Spread on the title's view alone, so the rest of the bar does not open the menu.
   */
  contextMenuBindings: ReturnType<typeof useDesktopContextMenu>['bindings'];
}

/**
 * "machine_offline" is its own translation key, while other obstacles get theirs from
 * `obstacleText`. Only "disconnected" adds a retry button, which reloads the lists.
 */
export function DesktopPersonalChatHeader({ title, hasTitle, obstacle, ...props }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View {...(movesWindow as ViewProps)} style={styles.bar}>
      <View
        {...(keepsWindow as ViewProps)}
        {...(props.contextMenuBindings as object)}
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
      {obstacle && (
        <View style={styles.connection} testID="chat-connection">
          <Icon name="cloud-offline-outline" size={14} tone="secondary" />
          <Text
            role="status"
            accessibilityLiveRegion="polite"
            step="desktop.metadata"
            tone="secondary"
            numberOfLines={1}
            style={styles.reason}
          >
            {t(obstacle === 'machine_offline' ? 'machine_offline' : obstacleText(obstacle))}
          </Text>
          {obstacle === 'disconnected' && (
            <View {...(keepsWindow as ViewProps)}>
              <DesktopMachineAction
                compact
                label={t('retry')}
                onPress={reloadLists}
                testID="chat-reconnect"
              />
            </View>
          )}
        </View>
      )}
    </View>
  );
}

/**
 * React Native does not shrink a view by default. Both `connection` and `reason` therefore need
 * `flexShrink`, or a long status would not be cut to its one line. The title's `minWidth` includes
 * its padding: 64 less 8 on each side leaves 48 for the words. `outlineColor` matters because the
 * title can take the keyboard focus.
 */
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
    // If there is too little space, the title shrinks first, down to `minWidth`. Only then does the
    // connection's status shrink.
    flexShrink: SHRINKS_FIRST,
    minWidth: 64,
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  words: { fontWeight: '400' },
  connection: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: 6, padding: 8 },
  reason: { flexShrink: 1 },
}));
