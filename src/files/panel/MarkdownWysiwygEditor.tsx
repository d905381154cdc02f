import { StyleSheet, View } from 'react-native';
import { Text } from '@/ui/Text';

export const getMarkdownWysiwygThemeCss = (): string => '';

/** The phone's form of the visual editor, which it does not have. */
export function MarkdownWysiwygEditor() {
  return (
    <View style={styles.place}>
      <Text step="secondary" tone="tertiary" centred>
        Markdown visual editing is available on Web and Desktop.
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({ place: { flex: 1, justifyContent: 'center', padding: 24 } });
