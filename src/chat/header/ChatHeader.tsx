import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { type ChatObstacle, obstacleText } from '@/chat/session/obstacle';
import { isManagerWorkerSession } from '@/model/session/sessionList';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** A worker's session has no details here, since its manager controls it. */
const getChatHeaderActionIds = (sessionId: string): 'details'[] =>
  isManagerWorkerSession({ id: sessionId }) ? [] : ['details'];

interface ChatHeaderProps {
  sessionId: string;
  title: string;
  /** Whether the title is the session's own, and not a placeholder. */
  hasTitle: boolean;
  obstacle: ChatObstacle | null;
  /** Whether the session is being deleted. */
  deleting: boolean;
  goBack(): void;
  onOpenTop(): void;
  /** Undefined while there are no details to show. */
  onOpenDetails?(): void;
  onLongPressCenter?(): void;
}

export function ChatHeader(props: ChatHeaderProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { obstacle } = props;
  const status = props.deleting ? t('deleting') : obstacle && t(obstacleText(obstacle));
  return (
    <View style={styles.bar}>
      <HeaderBackButton onPress={props.goBack} testID="chat-back-btn" />
      <Pressable
        onPress={props.onOpenTop}
        onLongPress={props.onLongPressCenter}
        style={styles.centre}
        testID="chat-header-center"
      >
        <Text
          role="heading"
          numberOfLines={1}
          step="navigationTitle"
          tone={props.hasTitle ? 'primary' : 'secondary'}
        >
          {props.title}
        </Text>
        {status && (
          <Text
            role="status"
            accessibilityLiveRegion="polite"
            numberOfLines={2}
            step="metadata"
            tone="secondary"
            testID="chat-connection"
          >
            {status}
          </Text>
        )}
      </Pressable>
      <View style={styles.actions}>
        {props.onOpenDetails && getChatHeaderActionIds(props.sessionId).includes('details') && (
          <HeaderIconButton
            icon="ellipsis-horizontal"
            label={t('session_details_accessibility')}
            onPress={props.onOpenDetails}
            testID="chat-header-details-btn"
          />
        )}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    // Not a fixed `height`, because a large text size needs more room.
    minHeight: 48,
    flexDirection: 'row',
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.bg,
  },
  centre: { flex: 1, justifyContent: 'center', paddingVertical: 4 },
  actions: { width: 48, alignItems: 'center', justifyContent: 'center' },
}));
