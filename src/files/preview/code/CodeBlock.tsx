import { memo, useDeferredValue } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { visibleCode } from '@/model/text/visibleText';
import { themedStyles } from '@/ui/theme/themedStyles';
import { codeText, getCodeColors, LINE_HEIGHT, useTokenStyles } from './codeStyles';
import { parseHighlightSegments } from './highlightSegments';
import type { LineRange } from './lineRange';
import type { Highlight } from './useHighlight';

export const BLOCK_LINES = 8;

/** A minified file can be a single line. Laying out the whole line would freeze the app. */
const LONGEST_LINE = 10_000;

interface Props {
  /** All lines of the file. */
  lines: readonly string[];
  block: number;
  language: string;
  /** Until the highlighter has loaded, the lines are plain. */
  highlight?: Highlight;
  target?: LineRange;
  numberWidth: number;
}

export const cutLine = (line: string) =>
  line.length > LONGEST_LINE ? `${line.slice(0, LONGEST_LINE)}…` : line.replace(/\r$/, '');

/**
 * A few lines of code. They ignore the system's font size, because `CodePreview` calculates their positions
 * from a fixed height.
 */
export const CodeBlock = memo(function CodeBlock(props: Props) {
  const { target, numberWidth } = props;
  const styles = useStyles();
  const tokenStyles = useTokenStyles();
  const first = props.block * BLOCK_LINES;
  const texts = props.lines.slice(first, first + BLOCK_LINES).map(cutLine);
  // The plain text is drawn first. Its colours follow when the app has time for them.
  const highlight = useDeferredValue(props.highlight ?? null, null);
  const highlighted = highlight?.(texts.join('\n'), props.language);

  const coloured = (html: string) =>
    parseHighlightSegments(html).map(({ text, token }, index) => {
      const style = tokenStyles[token ?? ''];
      const seen = visibleCode(text);
      if (!style) return seen;
      return (
        <Text key={index} style={style}>
          {seen}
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
        // In a browser, the line numbers of a selection are read from this attribute.
        {...{ dataSet: { line: number } }}
      >
        <Text allowFontScaling={false} style={[styles.number, { width: numberWidth }]}>
          {number}
        </Text>
        <Text selectable allowFontScaling={false} style={styles.code}>
          {/* As an array, a text without colours stays the same node when it is highlighted, and so stays selected. */}
          {text && html ? coloured(html) : [visibleCode(text) || ' ']}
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
