import { StyleSheet } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { runtimePlatform } from '@/platform/os';
import { Text, type TextProps } from '@/ui/Text';

/** Makes all text up to `AS_AROUND` run from left to right, also around words in Hebrew or Arabic. */
const LEFT_TO_RIGHT = '\u2066';
const AS_AROUND = '\u2069';

/**
 * A browser can shorten a line only at its end. Therefore the line gets the writing direction of Hebrew, in
 * which a line ends on the left. The invisible marks keep the text in its usual order, from left to right.
 */
function resolveHeadEllipsisText(text: string, platform: string) {
  if (platform !== 'web') return { text, ellipsizeMode: 'head' as const };
  return { text: LEFT_TO_RIGHT + text + AS_AROUND, style: styles.leftwards };
}

/**
 * One line that is shortened at its start. For paths and names of models, which often differ only at their
 * ends.
 */
export function HeadEllipsisText({ children, style, ...rest }: TextProps & { children: string }) {
  const cut = resolveHeadEllipsisText(visibleName(children), runtimePlatform);
  return (
    <Text {...rest} numberOfLines={1} ellipsizeMode={cut.ellipsizeMode} style={[style, cut.style]}>
      {cut.text}
    </Text>
  );
}

const styles = StyleSheet.create({ leftwards: { writingDirection: 'rtl', textAlign: 'left' } });
