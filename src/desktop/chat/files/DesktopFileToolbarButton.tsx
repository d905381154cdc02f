import { Pressable, type PressableStateCallbackType } from 'react-native';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Icon, type IconName } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  icon?: IconName;
  label: string;
  onPress(): void;
  disabled?: boolean;
  /** Whether the button's action is still running. */
  loading?: boolean;
  testID?: string;
}

/** A button without a frame, so that several fit beside each other in a narrow panel. */
export function DesktopFileToolbarButton({ icon, label, loading, ...button }: Props) {
  const styles = useStyles();
  const disabled = button.disabled || loading;
  return (
    <Pressable
      {...button}
      disabled={disabled}
      role="button"
      aria-busy={loading}
      accessibilityLabel={label}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.button,
        hovered && styles.highlighted,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      {loading ? (
        <Spinner aria-hidden size={desktopControlMetrics.compactIconGlyphSize} />
      ) : (
        icon && <Icon name={icon} size={desktopControlMetrics.compactIconGlyphSize} />
      )}
      <Text step="desktop.control">{label}</Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    minHeight: desktopControlMetrics.compactControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 7,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  pressed: { opacity: 0.72 },
  disabled: { opacity: 0.42 },
}));
