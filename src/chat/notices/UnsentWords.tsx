import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Half a line at the lower edge shows that there is more text. */
const LINES_IN_SIGHT = 7.5;

/**
 * Text that the person has written and can no longer send. It is shown beside the notice that replaces
 * the composer, and can be selected and copied.
 */
export function UnsentWords({ text }: { text: string }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { body } = useChatFontSize().typography;
  if (!text.trim()) return null;
  return (
    <View style={styles.card} testID="unsent-words">
      <Text step="metadata" tone="secondary">
        {t('composer_unsent_words')}
      </Text>
      <ScrollView
        nestedScrollEnabled
        persistentScrollbar
        style={[styles.text, { maxHeight: LINES_IN_SIGHT * body.lineHeight }]}
      >
        <Text selectable style={body}>
          {text}
        </Text>
      </ScrollView>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  card: {
    // In a low window the card shrinks, or it would push the notice out of sight.
    flexShrink: 1,
    gap: 4,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: 16,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
  },
  text: { flexGrow: 0 },
}));
