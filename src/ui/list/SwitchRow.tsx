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

/** A row with a switch, which gives way to a spinner while `busy`. The test id is the switch's. */
export function SwitchRow({ on, onChange, testID, ...row }: Props) {
  const { colors } = useTheme();
  const control = (
    <Switch
      // A phone's switch does not read `aria-label`.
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

/** The second name is the browser's own, for a switch that is on. */
const whiteThumb = { thumbColor: fixedColors.onColor, activeThumbColor: fixedColors.onColor };

// On iOS a switch puts itself at the top of its row.
const styles = StyleSheet.create({ control: { alignSelf: 'center' } });
