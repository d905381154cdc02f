import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { useLiveText } from '@/ui/status/useLiveText';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { markColor } from '@/ui/theme/tones';
import type { DownloadNotice } from './panelPorts';

interface Props extends DownloadNotice {
  testID?: string;
  children?: ReactNode;
}

/** A long message, such as one that names many files, can be scrolled. */
export function NoticeBar({ type, message, testID, children }: Props) {
  const tone = type === 'info' ? 'brand' : type;
  const backgroundColor = markColor(useTheme().colors, tone);
  const text = visibleSentence(message);
  // The progress of an upload would be read out all the time.
  useLiveText(type !== 'info' && text);
  return (
    <View style={styles.bar} testID={testID}>
      <View style={[styles.tint, { backgroundColor }]} />
      <ScrollView style={styles.message} contentContainerStyle={styles.text}>
        <Text
          role={type === 'error' ? 'alert' : 'status'}
          accessibilityLiveRegion="polite"
          step="metadata"
          tone={tone}
        >
          {text}
        </Text>
      </ScrollView>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center' },
  tint: { ...StyleSheet.absoluteFill, opacity: 0.1, pointerEvents: 'none' },
  // The last line is cut in half, which shows that there is more.
  message: { flex: 1, maxHeight: 127 },
  text: { paddingHorizontal: 16, paddingVertical: 10 },
});
