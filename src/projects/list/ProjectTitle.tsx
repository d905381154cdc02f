import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Text, type TextStep } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { SHRINKS_FIRST } from '@/ui/text/shrinksFirst';
import type { Tone } from '@/ui/theme/tones';

interface Props {
  /** The names of the machine and of the folder, or only that of the folder. */
  title: string;
  machineName: string;
  dirName: string;
  step?: TextStep;
  tone: Tone;
  folderTone?: Tone;
  folderStyle?: StyleProp<TextStyle>;
}

/**
 * In a narrow row the machine's name is cut first, because the folder's name tells the rows apart. Some letters always
 * stay: all of a name of up to four, and otherwise about as many as fit into 60 points. A short name gets no more width
 * than it needs, because a gap would follow it.
 */
const machineNameStyle = ({ length }: string) =>
  length > 4
    ? { flexShrink: SHRINKS_FIRST, minWidth: Math.min(6 * length, 60) }
    : { flexShrink: 0 };

/** A project's title in a list. If there is little room, each of its two names is cut in the middle. */
export function ProjectTitle(props: Props) {
  const { title, machineName, dirName, step, tone, folderTone = tone, folderStyle } = props;
  return (
    <View style={styles.title}>
      {title !== dirName && (
        <>
          <MiddleEllipsisText step={step} tone={tone} style={machineNameStyle(machineName)}>
            {machineName}
          </MiddleEllipsisText>
          <Text step={step} tone={tone}>
            ·
          </Text>
        </>
      )}
      <MiddleEllipsisText step={step} tone={folderTone} style={[styles.folderName, folderStyle]}>
        {dirName}
      </MiddleEllipsisText>
    </View>
  );
}

const styles = StyleSheet.create({
  title: { flexDirection: 'row', gap: 5 },
  folderName: { flexShrink: 1 },
});
