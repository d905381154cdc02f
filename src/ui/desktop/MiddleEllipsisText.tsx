import { StyleSheet, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { Text, type TextProps } from '@/ui/Text';

/** In widths of a Latin letter; a Chinese one takes two. */
const TAIL = 9;

function tailStart(letters: readonly string[]): number {
  let at = letters.length;
  for (let room = TAIL; at > 0; at--) {
    room -= /[\0-\u02ff]/.test(letters[at - 1] ?? '') ? 1 : 2;
    if (room < 0) break;
  }
  // Half a word of what stands before the name says nothing.
  return Math.max(at, letters.lastIndexOf('·') + 1);
}

/** One line that loses its middle: names in one list often differ only at their ends. */
export function MiddleEllipsisText({ children, ...text }: TextProps & { children: string }) {
  // A plain space would vanish where the two halves meet.
  const letters = [...visibleName(children).replaceAll(' ', '\u00a0')];
  const start = tailStart(letters);
  const cut = start > TAIL ? start : letters.length;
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
