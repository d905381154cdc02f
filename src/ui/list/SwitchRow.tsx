import { StyleSheet } from 'react-native';
import { Switch } from '@/platform/switch';
import { fixedColors } from '@/ui/theme/fixedColors';
import { useTheme } from '@/ui/theme/theme';
import { Row, type RowProps } from './Row';

interface Props
  extends Pick<RowProps, 'title' | 'icon' | 'detail' | 'busy' | 'disabled' | 'style' | 'testID'> {
  on: boolean;
  onChange: (on: boolean) => void;
}

/**
 * A row with a switch. While `busy`, a spinner replaces the switch. `testID` is set on the switch, not on
 * the row.
 */
export function SwitchRow({ on, onChange, testID, ...row }: Props) {
  const { colors } = useTheme();
  const control = (
    <Switch
      // `aria-label` would have no effect on a phone's switch.
      accessibilityLabel={row.title}
      accessibilityHint={row.detail}
      value={on}
      onValueChange={onChange}
      disabled={row.disabled}
      trackColor={{ false: colors.groupedSeparator, true: colors.brand }}
      {...whiteThumb}
      style={styles.control}
      testID={testID}
    />
  );
  return <Row {...row} trailing={row.busy ? null : control} />;
}

/** In a browser, `thumbColor` is only for a switch that is off, and `activeThumbColor` for one that is on. */
const whiteThumb = { thumbColor: fixedColors.onColor, activeThumbColor: fixedColors.onColor };

// Without this, iOS would put the switch at the top of its row.
const styles = StyleSheet.create({ control: { alignSelf: 'center' } });
