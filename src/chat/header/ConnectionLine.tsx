import { useTranslation } from 'react-i18next';
import type { Chat } from '@/chat/chat';
import { obstacleText } from '@/chat/session/obstacle';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';

/** Says why a chat without a header can't reach its machine. In other chats `ChatHeader` says this. */
export function ConnectionLine({ chat }: { chat: Chat }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const obstacle = useModelState(chat.session, (facts) => facts.obstacle);
  if (!obstacle) return null;
  return (
    <Text
      role="status"
      accessibilityLiveRegion="polite"
      step="metadata"
      tone="secondary"
      centred
      style={styles.line}
      testID="chat-connection"
    >
      {t(obstacleText(obstacle))}
    </Text>
  );
}

const useStyles = themedStyles((colors) => ({
  line: { paddingHorizontal: 16, paddingVertical: 4, backgroundColor: colors.surfaceHover },
}));
