import { StyleSheet, View } from 'react-native';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';

/** Stands in the middle, in place of a file. Without a text it is a spinner. */
export function PreviewNote({ text, failed }: { text?: string; failed?: boolean }) {
  return (
    <View style={styles.middle} testID="file-preview-note">
      {text ? (
        <Text
          role={failed ? 'alert' : undefined}
          step="secondary"
          tone={failed ? 'error' : 'tertiary'}
          centred
        >
          {text}
        </Text>
      ) : (
        <Spinner />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
});
