/*
 * Lets the person choose the size of the chat text and shows a short sample conversation in that
 * size. The chosen size, the text styles of the sample and the result of saving come from one
 * hook, so a press on a row goes to `setSize` and comes back as a new check mark and new sample
 * styles.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { chatFontSizes } from '@/chat-page/font/chatFont';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Card } from '@/ui/list/Card';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { useEscapeKey } from '@/ui/modal/useModalFocus';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

export function ChatFontSizeScreen() {
  const { t } = useTranslation();
  const styles = useStyles();
  const goBack = useGoBack('/(main)/general-settings');
  // The Escape key leaves the screen in the same way as the button in the header.
  useEscapeKey(true, goBack);
  const { size, typography, saveFailed, setSize } = useChatFontSize();

  // The sample bubbles use `typography` rather than fixed text steps, because they must follow the
  // chosen size. The titles are looked up as `chat_font_` plus the size, so a new entry in
  // `chatFontSizes` needs a translation with that key.
  return (
    <Screen
      grouped
      header={<AppPageHeader title={t('chat_font_size')} onBack={goBack} />}
      testID="chat-font-size-screen"
    >
      <Card style={styles.preview} testID="chat-font-preview">
        <Text tone="secondary" centred style={typography.system}>
          {t('chat_font_preview_event')}
        </Text>
        <View style={[styles.bubble, styles.own]}>
          <Text style={typography.body}>{t('chat_font_preview_question')}</Text>
        </View>
        <View style={styles.answer}>
          <Text tone="secondary" style={typography.author}>
            {t('chat_font_preview_author')}
          </Text>
          <View style={[styles.bubble, styles.agent]}>
            <Text style={typography.body}>{t('chat_font_preview_answer')}</Text>
          </View>
        </View>
      </Card>
      <Section note={t('chat_font_scope')}>
        {chatFontSizes.map((choice) => (
          <Row
            key={choice}
            title={t(`chat_font_${choice}`)}
            checked={choice === size}
            onPress={() => setSize(choice)}
            testID={`chat-font-${choice}`}
          />
        ))}
      </Section>
      <ErrorLine text={saveFailed ? t('chat_font_save_failed') : null} style={styles.failure} />
    </Screen>
  );
}

/**
 * The person's message sits at the end of the line and the answer at the start, and neither bubble
 * is wider than 92% of its container.
 */
const useStyles = themedStyles((colors) => ({
  preview: { gap: 14 },
  answer: { gap: 4 },
  bubble: { maxWidth: '92%', paddingHorizontal: 14, paddingVertical: 10, borderRadius: 16 },
  own: { alignSelf: 'flex-end', backgroundColor: colors.ownMessage },
  agent: { alignSelf: 'flex-start', backgroundColor: colors.surfaceHover },
  failure: { paddingHorizontal: 16 },
}));
