import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTheme } from '@/ui/theme';
import { themedStyles } from '@/ui/themedStyles';
import { codeText, getCodeColors, getTokenColor, LINE_HEIGHT } from './codeLook';
import type { buildCodePreviewLines } from './highlighter';
import { parseHighlightSegments } from './highlightSegments';
import type { LineRange } from './lineRange';

export const BLOCK_LINES = 8;

/** A minified file is one line, and laying it out would stop the app. */
const LONGEST_LINE = 10_000;

interface Props {
  /** All lines of the file. */
  lines: readonly string[];
  block: number;
  language: string;
  /** Until the highlighter has loaded the lines are plain. */
  highlight?: typeof buildCodePreviewLines;
  target?: LineRange;
  numberWidth: number;
}

const shown = (line: string) =>
  line.length > LONGEST_LINE ? `${line.slice(0, LONGEST_LINE)}…` : line.replace(/\r$/, '');

/** A few rows of a code view. They keep their height whatever the system's font size is. */
export const CodeBlock = memo(function CodeBlock(props: Props) {
  const { target, numberWidth } = props;
  const styles = useStyles();
  const { isDark } = useTheme();
  const first = props.block * BLOCK_LINES;
  const texts = props.lines.slice(first, first + BLOCK_LINES).map(shown);
  const highlighted = props.highlight?.(texts.join('\n'), props.language);

  const coloured = (html: string) =>
    parseHighlightSegments(html).map(({ text, token }, index) => {
      const color = getTokenColor(token, isDark);
      if (!color) return text;
      return (
        <Text key={index} style={{ color }}>
          {text}
        </Text>
      );
    });

  return texts.map((text, index) => {
    const number = first + index + 1;
    const isTarget = target && number >= target.start && number <= target.end;
    const html = highlighted?.[index]?.html;
    return (
      <View
        key={number}
        style={[styles.row, isTarget && styles.target]}
        testID={isTarget ? 'code-line-marked' : 'code-line'}
      >
        <Text allowFontScaling={false} style={[styles.number, { width: numberWidth }]}>
          {number}
        </Text>
        <Text selectable allowFontScaling={false} style={styles.code}>
          {html ? coloured(html) : text || ' '}
        </Text>
      </View>
    );
  });
});

const useStyles = themedStyles((_, isDark) => {
  const colors = getCodeColors(isDark);
  return {
    row: { height: LINE_HEIGHT, flexDirection: 'row' },
    target: { backgroundColor: colors.target },
    number: {
      ...codeText,
      paddingRight: 8,
      borderRightWidth: StyleSheet.hairlineWidth,
      borderRightColor: colors.divider,
      color: colors.number,
      textAlign: 'right',
      userSelect: 'none',
    },
    code: { ...codeText, paddingHorizontal: 10, color: colors.text },
  };
});
