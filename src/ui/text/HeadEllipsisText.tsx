import { StyleSheet } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { runtimePlatform } from '@/platform/os';
import { Text, type TextProps } from '@/ui/Text';

const LEFT_TO_RIGHT = '\u200e';

/** A browser cuts only the end of a line, so there the line runs leftwards and the text does not. */
function resolveHeadEllipsisText(text: string, platform: string) {
  if (platform !== 'web') return { text, ellipsizeMode: 'head' as const };
  return { text: LEFT_TO_RIGHT + text + LEFT_TO_RIGHT, style: styles.leftwards };
}

/** One line whose end stays in sight: paths and the names of models differ at their ends. */
export function HeadEllipsisText({ children, style, ...rest }: TextProps & { children: string }) {
  const cut = resolveHeadEllipsisText(visibleName(children), runtimePlatform);
  return (
    <Text {...rest} numberOfLines={1} ellipsizeMode={cut.ellipsizeMode} style={[style, cut.style]}>
      {cut.text}
    </Text>
  );
}

const styles = StyleSheet.create({ leftwards: { writingDirection: 'rtl', textAlign: 'left' } });
