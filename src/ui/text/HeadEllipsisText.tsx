import { StyleSheet } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { runtimePlatform } from '@/platform/os';
import { Text, type TextProps } from '@/ui/Text';

const LEFT_TO_RIGHT = '\u200e';

/**
 * A browser cuts a line only at its end. So the line runs from right to left, which puts its end on the
 * left. Two marks keep the text itself from left to right.
 */
function resolveHeadEllipsisText(text: string, platform: string) {
  if (platform !== 'web') return { text, ellipsizeMode: 'head' as const };
  return { text: LEFT_TO_RIGHT + text + LEFT_TO_RIGHT, style: styles.leftwards };
}

/** One line that is cut at its start, for paths and names of models, which differ at their ends. */
export function HeadEllipsisText({ children, style, ...rest }: TextProps & { children: string }) {
  const cut = resolveHeadEllipsisText(visibleName(children), runtimePlatform);
  return (
    <Text {...rest} numberOfLines={1} ellipsizeMode={cut.ellipsizeMode} style={[style, cut.style]}>
      {cut.text}
    </Text>
  );
}

const styles = StyleSheet.create({ leftwards: { writingDirection: 'rtl', textAlign: 'left' } });
