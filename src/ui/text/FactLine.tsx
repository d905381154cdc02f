import { isValidElement, type ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { type Fact, isKnown } from '@/model/text/joinFacts';
import { visibleName } from '@/model/text/visibleText';
import { Text, type TextProps } from '@/ui/Text';

interface Props extends Pick<TextProps, 'selectable' | 'step' | 'tone'> {
  /** An element stands for itself, as a button does among words. */
  facts: readonly (Fact | ReactElement)[];
}

/**
 * Facts with a dot between each two. They may take several lines, of which none begins or ends with a
 * dot. Words that cannot be selected let presses through.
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
  // Each fact has its dot before it. The first dot of every line lies outside the frame, which hides it.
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
