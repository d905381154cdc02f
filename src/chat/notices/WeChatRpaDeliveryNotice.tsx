import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { chatWidth } from './chatWidth';
import { summarizeWeChatRpaDeliveryNotice } from './weChatRpaDelivery';

interface Props {
  chat: Chat;
  onShowMessage(messageId: string): void;
  /** Called by a press if there is no message to scroll to. */
  onOpenExternalChannel?(): void;
}

/** Says that replies are waiting to be sent to WeChat, or could not be delivered there. */
export function WeChatRpaDeliveryNotice({ chat, onShowMessage, onOpenExternalChannel }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const channel = useModelState(chat.session, ({ session }) => session?.externalChannel);
  const messages = useModelState(chat.transcript, (shown) => channel && shown.messages) ?? [];
  const summary = summarizeWeChatRpaDeliveryNotice(channel, messages);
  if (!summary) return null;

  const title = t(summary.titleKey, summary.options);
  const first = messages.find((message) => message.channelDelivery || message.wechatRpaDelivery);
  return (
    <View style={styles.row}>
      <AccessibleButton
        accessibilityLabel={title}
        onPress={first ? () => onShowMessage(first.id) : onOpenExternalChannel}
        style={styles.card}
        testID="wechat-delivery-notice"
      >
        <Icon name="chatbubble-ellipses-outline" size={20} tone="warning" />
        <View style={styles.words}>
          <Text step="compactAction" numberOfLines={1}>
            {title}
          </Text>
          <Text step="metadata" tone="secondary" numberOfLines={1}>
            {t(summary.descKey)}
          </Text>
        </View>
        <Icon name="chevron-forward" size={16} tone="tertiary" />
      </AccessibleButton>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: { ...chatWidth, paddingHorizontal: 16, paddingTop: 8 },
  card: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 12,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: `${colors.warning}66`,
    backgroundColor: `${colors.warning}14`,
  },
  words: { flex: 1 },
}));
