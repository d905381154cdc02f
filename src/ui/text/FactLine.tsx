import { isValidElement, type ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { type Fact, isKnown } from '@/model/text/joinFacts';
import { visibleName } from '@/model/text/visibleText';
import { Text, type TextProps } from '@/ui/Text';

interface Props extends Pick<TextProps, 'selectable' | 'step' | 'tone'> {
  /** Texts, or elements such as a button. */
  facts: readonly (Fact | ReactElement)[];
}

/**
 * Shows facts with a dot between them, on as many lines as needed. No line begins or ends with a dot. A press
 * on a text that can't be selected goes to the view behind the text, such as a row.
 */
export function FactLine({ facts, ...text }: Props) {
  const shown = facts.filter((fact) => isValidElement(fact) || isKnown(fact));
  if (shown.length === 0) return null;
  return (
    <View style={styles.frame}>
      <View style={styles.facts}>
        {shown.map((fact, index) => (
          <View key={index} style={styles.fact}>
            <View aria-hidden style={styles.dot}>
              <Text {...text} selectable={false} centred>
                ·
              </Text>
            </View>
            {typeof fact === 'string' ? (
              <View style={[styles.words, !text.selectable && styles.passive]}>
                <Text {...text}>{visibleName(fact)}</Text>
              </View>
            ) : (
              fact
            )}
          </View>
        ))}
      </View>
    </View>
  );
}

const DOT_WIDTH = 12;

const styles = StyleSheet.create({
  // There is a dot before each fact. The first dot of every line is outside the frame, and therefore not
  // visible.
  frame: { overflow: 'hidden', pointerEvents: 'box-none' },
  facts: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    marginLeft: -DOT_WIDTH,
    pointerEvents: 'box-none',
  },
  fact: { flexDirection: 'row', maxWidth: '100%', pointerEvents: 'box-none' },
  dot: { width: DOT_WIDTH, pointerEvents: 'none' },
  words: { flexShrink: 1 },
  passive: { pointerEvents: 'none' },
});
