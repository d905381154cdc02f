import { Pressable, StyleSheet, View } from 'react-native';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';

interface Props {
  text?: string;
  failed?: boolean;
  /** Called on a press. The text must say what a press does. */
  onPress?: () => void;
}

/** A text in the middle, in place of a file. Without a text, a spinner. */
export function PreviewNote({ text, failed, onPress }: Props) {
  const note = text ? (
    <Text
      // With the role "alert", the button around the text would have no name.
      role={failed && !onPress ? 'alert' : undefined}
      step="secondary"
      tone={failed ? 'error' : 'tertiary'}
      centred
    >
      {text}
    </Text>
  ) : (
    <Spinner />
  );
  const place = { style: styles.middle, testID: 'file-preview-note' };
  if (!onPress) return <View {...place}>{note}</View>;
  return (
    <Pressable role="button" onPress={onPress} {...place}>
      {note}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
});
