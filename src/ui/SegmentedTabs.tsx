import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useTheme } from './theme';
import { mobileTypography } from './typography';

interface Props<Id extends string> {
  tabs: readonly { id: Id; label: string; testID?: string }[];
  selected: Id;
  onSelect: (id: Id) => void;
}

/** A few ways to do one thing, side by side; the chosen one is raised. */
export function SegmentedTabs<Id extends string>({ tabs, selected, onSelect }: Props<Id>) {
  const { colors, isDark } = useTheme();
  const raised = { backgroundColor: isDark ? colors.groupedSeparator : colors.bg };
  return (
    <View role="tablist" style={[styles.track, { backgroundColor: colors.surfaceHover }]}>
      {tabs.map(({ id, label, testID }) => (
        <Pressable
          key={id}
          role="tab"
          aria-selected={id === selected}
          onPress={() => onSelect(id)}
          style={[styles.tab, id === selected && [styles.raised, raised]]}
          testID={testID}
        >
          <Text
            style={[styles.label, { color: id === selected ? colors.text : colors.textSecondary }]}
          >
            {label}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  track: { flexDirection: 'row', padding: 3, borderRadius: 14 },
  tab: { flex: 1, minHeight: 40, justifyContent: 'center', paddingHorizontal: 8, borderRadius: 11 },
  raised: { boxShadow: '0px 1px 3px rgba(0, 0, 0, 0.12)' },
  label: { ...mobileTypography.compactAction, textAlign: 'center' },
});
