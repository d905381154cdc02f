import { StyleSheet, View } from 'react-native';
import { Text } from '@/ui/Text';

export const getMarkdownWysiwygThemeCss = (): string => '';

/**
 * Stands in for a visual editor, which the phone lacks. The file panel never shows this: it edits markdown as text
 * (`files/panel/edit/`).
 */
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
