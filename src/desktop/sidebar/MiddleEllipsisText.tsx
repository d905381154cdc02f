import { StyleSheet, View } from 'react-native';
import { Text, type TextProps } from '@/ui/Text';

const TAIL = 8;

/** One line that loses its middle: names in one list often differ only at their ends. */
export function MiddleEllipsisText({ children, ...text }: TextProps & { children: string }) {
  // A plain space would vanish where the two halves meet.
  const letters = [...children.replaceAll(' ', '\u00a0')];
  const cut = letters.length > 2 * TAIL ? letters.length - TAIL : letters.length;
  return (
    <View style={styles.line}>
      <Text {...text} numberOfLines={1} style={styles.start}>
        {letters.slice(0, cut).join('')}
      </Text>
      {cut < letters.length && (
        <Text {...text} numberOfLines={1} style={styles.end}>
          {letters.slice(cut).join('')}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', flexShrink: 1, minWidth: 0 },
  start: { flexShrink: 1 },
  end: { flexShrink: 0 },
});
