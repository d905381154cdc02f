import { View } from 'react-native';
import { keepsColors } from '@/platform/highContrast';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  value: boolean;
  onValueChange(value: boolean): void;
  disabled?: boolean;
  accessibilityLabel: string;
  testID?: string;
}

/**
 * The switch is only drawn. An invisible checkbox on top of it handles the mouse, the keyboard and screen
 * readers.
 */
export function DesktopSwitch({ value, onValueChange, disabled = false, ...props }: Props) {
  const styles = useStyles();
  return (
    <View {...keepsColors} style={[styles.track, value && styles.on, disabled && styles.disabled]}>
      <View style={[styles.knob, value && styles.moved]} />
      <input
        type="checkbox"
        role="switch"
        aria-label={props.accessibilityLabel}
        data-testid={props.testID}
        checked={value}
        disabled={disabled}
        onChange={({ currentTarget }) => onValueChange(currentTarget.checked)}
        style={control}
      />
    </View>
  );
}

/** `appearance: none` hides the checkbox. Only its focus ring stays visible. */
const control = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  margin: 0,
  appearance: 'none',
  borderRadius: 12,
  outlineOffset: 3,
  cursor: 'inherit',
} as const;

const useStyles = themedStyles((_colors, isDark) => ({
  track: {
    width: 36,
    height: 22,
    flexShrink: 0,
    padding: 2,
    borderRadius: 12,
    backgroundColor: isDark ? '#81868e' : '#7c828a',
    cursor: 'pointer',
  },
  on: { backgroundColor: '#248a3d' },
  disabled: { opacity: 0.5, cursor: 'auto' },
  knob: { width: 18, height: 18, borderRadius: 9, backgroundColor: '#ffffff' },
  moved: { transform: [{ translateX: 14 }] },
}));
