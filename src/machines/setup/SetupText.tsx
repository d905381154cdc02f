import { StyleSheet } from 'react-native';
import { Text } from '@/ui/Text';

/** A paragraph of a guide or, with `title`, the heading of a step. */
export function SetupText({ title = false, children }: { title?: boolean; children: string }) {
  return (
    <Text
      selectable
      role={title ? 'heading' : undefined}
      step={title ? 'sectionTitle' : 'secondary'}
      tone={title ? 'primary' : 'secondary'}
      style={[styles.text, title && styles.title]}
    >
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: { paddingHorizontal: 4 },
  title: { marginTop: 8 },
});
