import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { useTrueFor } from '@/ui/useTrueFor';

/** The line appears only after this time: a short catch-up ends before anybody could read it. */
const SHOWN_AFTER_MS = [400];

interface Props {
  chat: Chat;
  /** Whether the line leaves space for the button that leads to the newest message. */
  aboveButton: boolean;
}

/**
 * Says that newer messages are still being loaded, and whether a question of the agent is among them. The
 * line floats, so that no row moves.
 */
export function CatchingUpLine({ chat, aboveButton }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const isCatchingUp = useModelState(
    chat.history,
    (history) => history.isCatchingUp && !history.lacksBeginning,
  );
  const hasMessages = useModelState(chat.transcript, ({ messages }) => messages.length > 0);
  const isAsked = useModelState(chat.permission, ({ isComing }) => isComing);
  const obstacle = useModelState(chat.session, (facts) => facts.obstacle);
  const isLoading = isCatchingUp || (isAsked && !obstacle);
  if (useTrueFor(isLoading && hasMessages, SHOWN_AFTER_MS) === 0) return null;
  return (
    <View style={[styles.layer, aboveButton && styles.raised]}>
      <Text
        role="status"
        accessibilityLiveRegion="polite"
        step="metadata"
        tone="secondary"
        style={[styles.line, aboveButton && styles.framed]}
        testID="chat-catching-up"
      >
        {t(isAsked ? 'chat_catching_up_to_approval' : 'chat_catching_up')}
      </Text>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  layer: {
    position: 'absolute',
    left: 0,
    right: 0,
    // In the gap between the last message and the composer.
    bottom: 2,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  raised: { bottom: 58 },
  line: { paddingHorizontal: 10 },
  // Above the button, the line covers messages, so it needs a background.
  framed: {
    paddingVertical: 3,
    borderRadius: 13,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.surface,
    overflow: 'hidden',
  },
}));
