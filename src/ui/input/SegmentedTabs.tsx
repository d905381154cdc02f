import { Pressable, View } from 'react-native';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props<Id extends string> {
  tabs: readonly { id: Id; label: string; testID?: string }[];
  selected: Id;
  onSelect: (id: Id) => void;
}

export function SegmentedTabs<Id extends string>({ tabs, selected, onSelect }: Props<Id>) {
  const styles = useStyles();
  return (
    <View role="tablist" style={styles.track}>
      {tabs.map(({ id, label, testID }) => (
        <Pressable
          key={id}
          role="tab"
          aria-selected={id === selected}
          onPress={() => onSelect(id)}
          style={[styles.tab, id === selected && styles.raised]}
          testID={testID}
        >
          <Text step="compactAction" tone={id === selected ? 'primary' : 'secondary'} centred>
            {label}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

const useStyles = themedStyles((colors, isDark) => ({
  track: {
    flexDirection: 'row',
    padding: 3,
    borderRadius: metrics.control.borderRadius + 2,
    backgroundColor: colors.surfaceHover,
  },
  tab: {
    flex: 1,
    minHeight: metrics.control.minHeight - 8,
    justifyContent: 'center',
    paddingHorizontal: 8,
    borderRadius: metrics.control.borderRadius - 1,
  },
  raised: {
    backgroundColor: isDark ? colors.groupedSeparator : colors.bg,
    boxShadow: '0px 1px 3px rgba(0, 0, 0, 0.12)',
  },
}));
