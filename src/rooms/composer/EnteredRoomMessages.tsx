import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, type TextStyle, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useSettled } from '@/ui/time/useSettled';
import type { EnteredRoomMessage } from './roomComposerContents';

interface Props {
  messages: readonly EnteredRoomMessage[];
  textStyle: TextStyle;
  /** Returns the messages to the field. */
  onRecall(): void;
}

/** The messages that are being sent. They are only shown if sending takes longer than a moment. */
export function EnteredRoomMessages({ messages, textStyle, onRecall }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const list = useRef<ScrollView>(null);
  const isSending = messages.length > 0;
  if (!useSettled(isSending) || !isSending) return null;
  return (
    <View role="status" style={styles.frame} testID="room-entered">
      <ScrollView
        ref={list}
        onContentSizeChange={() => list.current?.scrollToEnd({ animated: false })}
        style={styles.list}
        contentContainerStyle={styles.messages}
        keyboardShouldPersistTaps="handled"
      >
        {messages.map(({ clientMessageId, text, attachments }) => (
          <View key={clientMessageId} style={styles.bubble}>
            {text.trim() ? (
              <Text tone="secondary" numberOfLines={3} style={textStyle}>
                {text.trim()}
              </Text>
            ) : null}
            {attachments.map(({ id, name }) => (
              <View key={id} style={styles.file}>
                <Icon name="document-outline" size={14} tone="secondary" />
                <Text step="metadata" tone="secondary" numberOfLines={1} style={styles.name}>
                  {visibleName(name)}
                </Text>
              </View>
            ))}
          </View>
        ))}
      </ScrollView>
      <View style={styles.state}>
        <Text step="metadata" tone="muted">
          {t('msg_sending')}
        </Text>
        <AccessibleButton hitSlop={12} onPress={onRecall} testID="room-recall">
          <Text step="metadata" tone="brand">
            {t('cancel')}
          </Text>
        </AccessibleButton>
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  frame: { alignItems: 'flex-end', gap: 6, paddingHorizontal: 4 },
  // If the messages don't fit, only the last ones are in view.
  list: { flexGrow: 0, alignSelf: 'stretch', maxHeight: 168 },
  messages: { alignItems: 'flex-end', gap: 6 },
  bubble: {
    maxWidth: '80%',
    gap: 4,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 14,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: colors.border,
  },
  file: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  name: { flexShrink: 1 },
  state: { flexDirection: 'row', gap: 12 },
}));
