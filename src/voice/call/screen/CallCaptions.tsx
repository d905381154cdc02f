import { memo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { type NativeScrollEvent, ScrollView, StyleSheet } from 'react-native';
import { Text } from '@/ui/Text';
import {
  normalizeVoiceChiefTranscriptDisplay,
  type VoiceChiefTranscript,
} from '@/voice/call/transcripts';

interface Props {
  transcripts: VoiceChiefTranscript[];
  reduceMotionEnabled: boolean;
}

const NEAR_THE_END = 48;

/** Follows the newest words until the person scrolls up. */
export function CallCaptions({ transcripts, reduceMotionEnabled }: Props) {
  const { t } = useTranslation();
  const panel = useRef<ScrollView>(null);
  const scrolled = useRef({ follows: true, offset: 0 });
  const spoken = transcripts.filter(({ text }) => text.trim());

  function noteScroll({ contentOffset: { y }, layoutMeasurement, contentSize }: NativeScrollEvent) {
    const { follows, offset } = scrolled.current;
    const isNear = y + layoutMeasurement.height >= contentSize.height - NEAR_THE_END;
    // Scrolling down doesn't stop the following, because the panel itself scrolls down to its end from far
    // above.
    scrolled.current = { follows: isNear || (follows && y >= offset), offset: y };
  }

  function follow() {
    if (scrolled.current.follows) panel.current?.scrollToEnd({ animated: !reduceMotionEnabled });
  }

  return (
    <ScrollView
      ref={panel}
      showsVerticalScrollIndicator={false}
      scrollEventThrottle={50}
      onScroll={({ nativeEvent }) => noteScroll(nativeEvent)}
      onContentSizeChange={follow}
      onLayout={follow}
      contentContainerStyle={styles.content}
      testID="call-captions"
    >
      {spoken.length === 0 && (
        <Text step="secondary" tone="muted" centred>
          {t('voice_chief_subtitle_waiting')}
        </Text>
      )}
      {spoken.map(({ role, text }, index) => (
        <Caption key={index} role={role} text={text} />
      ))}
    </ScrollView>
  );
}

const Caption = memo(({ role, text }: Pick<VoiceChiefTranscript, 'role' | 'text'>) => {
  const { t } = useTranslation();
  return (
    <Text style={styles.caption}>
      <Text tone={role === 'chief' ? 'brand' : 'secondary'} style={styles.role}>
        {t(role === 'chief' ? 'voice_chief_role_chief' : 'voice_chief_role_you')}
      </Text>
      {normalizeVoiceChiefTranscriptDisplay(text)}
    </Text>
  );
});

const styles = StyleSheet.create({
  content: { gap: 16, paddingHorizontal: 24, paddingVertical: 16 },
  caption: { lineHeight: 27 },
  role: { fontWeight: '600' },
});
