import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { needsBorder } from '@/platform/highContrast';
import { Icon, type IconName } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { metrics } from '@/ui/theme/metrics';
import { secondarySurface } from '@/ui/theme/secondarySurface';
import { type ThemeColors, useTheme } from '@/ui/theme/theme';
import { AccessibleButton } from './AccessibleButton';

type ButtonTone = 'brand' | 'secondary' | 'plain' | 'destructive' | 'warning' | 'paper';

export interface ButtonProps {
  label: string;
  onPress: () => void;
  onLongPress?: () => void;
  /** "brand" is for the main action of a screen, "paper" for a button on top of a picture. */
  tone?: ButtonTone;
  /** Round and as wide as the label, instead of as wide as the parent. */
  pill?: boolean;
  icon?: IconName;
  /** Shows a spinner in place of the icon, or of the label if there is neither an icon nor a `busyLabel`. */
  busy?: boolean;
  busyLabel?: string;
  disabled?: boolean;
  /** The opacity while the button is disabled. By default a "brand" button turns pale instead. */
  disabledOpacity?: number;
  /** Read out in place of the label. */
  accessibilityLabel?: string;
  accessibilityHint?: string;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export function Button(props: ButtonProps) {
  const { pill, icon, busy, busyLabel, disabled } = props;
  const tone = props.tone === 'plain' ? metrics.button.plain : (props.tone ?? 'brand');
  const label = (busy && busyLabel) || props.label;
  const { colors } = useTheme();
  const looksDisabled = disabled && !busy;
  const turnsPale = looksDisabled && tone === 'brand' && props.disabledOpacity === undefined;
  const look = looks(colors)[turnsPale ? 'pale' : tone];
  const ink = { color: look.label };
  const coversLabel = busy && !icon && !busyLabel;

  return (
    <AccessibleButton
      {...(look.rest !== 'transparent' && needsBorder)}
      accessibilityLabel={props.accessibilityLabel ?? label}
      accessibilityHint={props.accessibilityHint}
      busy={busy}
      disabled={disabled}
      onPress={props.onPress}
      onLongPress={props.onLongPress}
      testID={props.testID}
      style={({ pressed }) => [
        styles.button,
        pill && styles.pill,
        tone === 'secondary' && secondarySurface(colors),
        { backgroundColor: pressed ? look.pressed : look.rest },
        pressed && tone !== 'brand' && styles.pressed,
        looksDisabled && !turnsPale && { opacity: props.disabledOpacity ?? 0.45 },
        props.style,
      ]}
    >
      {busy && (
        <Spinner aria-hidden color={look.label} style={coversLabel && StyleSheet.absoluteFill} />
      )}
      {icon && !busy && <Icon name={icon} size={20} style={ink} />}
      {/* An invisible label keeps its space, so that no button beside this one moves. */}
      <Text
        step={pill ? 'compactAction' : metrics.button.label}
        centred
        style={[styles.label, ink, coversLabel && styles.invisible]}
      >
        {label}
      </Text>
    </AccessibleButton>
  );
}

const looks = (colors: ThemeColors) =>
  ({
    brand: {
      rest: fixedColors.action,
      pressed: fixedColors.pressedAction,
      label: fixedColors.onColor,
    },
    pale: { rest: colors.brandLight, pressed: colors.brandLight, label: colors.brand },
    secondary: {
      rest: secondarySurface(colors).backgroundColor,
      pressed: colors.surfaceHover,
      label: colors.text,
    },
    plain: { rest: 'transparent', pressed: colors.surfaceHover, label: colors.textSecondary },
    destructive: { rest: 'transparent', pressed: colors.surfaceHover, label: colors.errorText },
    warning: { rest: colors.warning, pressed: colors.warning, label: fixedColors.ink },
    paper: { rest: fixedColors.paper, pressed: fixedColors.paper, label: fixedColors.ink },
  }) satisfies Record<ButtonTone | 'pale', object>;

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    ...metrics.button.box,
  },
  pill: metrics.button.pill,
  pressed: { opacity: 0.72 },
  label: { flexShrink: 1 },
  invisible: { opacity: 0 },
});
