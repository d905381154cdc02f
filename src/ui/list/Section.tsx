import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { Card } from './Card';

interface Props {
  title?: string;
  /** Shown at the end of the title's line. */
  action?: ReactNode;
  /** An explanation, shown below the rows. */
  note?: string;
  /** Styles the card that holds the rows. */
  style?: StyleProp<ViewStyle>;
  testID?: string;
  children: ReactNode;
}

export function Section({ title, action, note, style, testID, children }: Props) {
  return (
    <View style={styles.section} testID={testID}>
      {title || action ? (
        <View style={styles.heading}>
          <Text role="heading" step={metrics.section.title} tone="secondary" style={styles.title}>
            {title}
          </Text>
          {action}
        </View>
      ) : null}
      <Card style={[styles.card, style]}>
        <View style={styles.rows}>{children}</View>
      </Card>
      {note ? (
        <Text step="metadata" tone="secondary" style={styles.words}>
          {note}
        </Text>
      ) : null}
    </View>
  );
}

const words = { paddingHorizontal: metrics.section.inset };

const styles = StyleSheet.create({
  section: { gap: 8 },
  heading: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { ...words, flex: 1 },
  words,
  card: { padding: 0, overflow: 'hidden' },
  // Every row draws a line above itself. This margin hides the line of the first row.
  rows: { marginTop: -StyleSheet.hairlineWidth },
});
