import { View } from 'react-native';
import { pressedState } from '@/platform/screenReader';
import { Icon, type IconName } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

export interface PanelActionProps {
  icon: IconName;
  /** Draws a small plus at the icon's corner. */
  adds?: boolean;
  label: string;
  /** If missing, the action is disabled. */
  onPress?: () => void;
  /** A progress that is shown in place of the icon. */
  percent?: number | null;
  busy?: boolean;
  /** Only tints the button, because the action is running or switched on. The label has to say so. */
  active?: boolean;
  /** Tints the button, and tells screen readers that the action is switched on. */
  on?: boolean;
  disabled?: boolean;
  inRow?: boolean;
  testID?: string;
}

/** A round button of a header or a row. It can be pressed over the full height of the header or row. */
export function PanelAction(props: PanelActionProps) {
  const { icon, label, percent = null, busy, on, disabled = !props.onPress, inRow } = props;
  const active = props.active || on;
  const styles = useStyles();
  const tone = active ? 'brand' : 'secondary';
  return (
    <AccessibleButton
      accessibilityLabel={label}
      accessibilityValue={percent === null ? undefined : { text: `${percent}%` }}
      {...pressedState(on)}
      busy={busy}
      disabled={disabled}
      onPress={props.onPress}
      testID={props.testID}
      style={({ pressed }) => [styles.button, (pressed || (disabled && !active)) && styles.faint]}
    >
      {percent !== null ? (
        <Text step="metadata" tone="brand" style={styles.percent}>
          {percent}%
        </Text>
      ) : (
        <View style={[styles.mark, inRow && styles.rowMark, active && styles.tinted]}>
          {busy ? <Spinner aria-hidden /> : <Icon name={icon} size={inRow ? 18 : 20} tone={tone} />}
          {props.adds && <Icon name="add" size={11} tone={tone} style={styles.plus} />}
        </View>
      )}
    </AccessibleButton>
  );
}

const useStyles = themedStyles((colors) => ({
  button: { minWidth: 38, alignSelf: 'stretch', alignItems: 'center', justifyContent: 'center' },
  faint: { opacity: 0.4 },
  mark: { width: 28, height: 28, borderRadius: 14, alignItems: 'center', justifyContent: 'center' },
  rowMark: { width: 26, height: 26 },
  tinted: { backgroundColor: colors.brandLight },
  plus: { position: 'absolute', top: 10.5 },
  percent: { minWidth: 32, textAlign: 'right', fontVariant: ['tabular-nums'] },
}));
