import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { markColor } from '@/ui/theme/tones';
import type { DownloadNotice } from './panelPorts';

interface Props extends DownloadNotice {
  testID?: string;
  children?: ReactNode;
}

export function NoticeBar({ type, message, testID, children }: Props) {
  const tone = type === 'info' ? 'brand' : type;
  const backgroundColor = markColor(useTheme().colors, tone);
  return (
    <View style={styles.bar} testID={testID}>
      <View style={[styles.tint, { backgroundColor }]} />
      <Text
        role={type === 'error' ? 'alert' : 'status'}
        accessibilityLiveRegion="polite"
        step="metadata"
        tone={tone}
        numberOfLines={4}
        style={styles.message}
      >
        {visibleSentence(message)}
      </Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center' },
  tint: { ...StyleSheet.absoluteFill, opacity: 0.1, pointerEvents: 'none' },
  message: { flex: 1, marginHorizontal: 16, marginVertical: 10 },
});
