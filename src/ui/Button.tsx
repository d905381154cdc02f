import Ionicons from '@expo/vector-icons/Ionicons';
import { ActivityIndicator, type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';
import { AccessibleButton } from './AccessibleButton';
import { fixedColors } from './fixedColors';
import type { IconName } from './Icon';
import { type ThemeColors, useTheme } from './theme';
import { mobileTypography } from './typography';

type Tone = 'brand' | 'tinted' | 'plain' | 'paper';

export interface ButtonProps {
  label: string;
  onPress: () => void;
  /** "brand" for the one thing to do here, "paper" on top of a picture. */
  tone?: Tone;
  /** As wide as its label and round, instead of as wide as its place. */
  pill?: boolean;
  icon?: IconName;
  /** Shows a spinner in place of the icon or, without one, of the label. */
  busy?: boolean;
  /** Stands beside the spinner. */
  busyLabel?: string;
  disabled?: boolean;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export function Button(props: ButtonProps) {
  const { tone = 'brand', pill, icon, busy, busyLabel, disabled } = props;
  const label = (busy && busyLabel) || props.label;
  const { colors } = useTheme();
  const isWaiting = disabled && !busy;
  const look = looks(colors)[isWaiting && tone === 'brand' ? 'tinted' : tone];

  return (
    <AccessibleButton
      accessibilityLabel={label}
      busy={busy}
      disabled={disabled}
      onPress={props.onPress}
      testID={props.testID}
      style={({ pressed }) => [
        styles.button,
        pill && styles.pill,
        { backgroundColor: pressed ? look.pressed : look.rest },
        tone !== 'brand' && (pressed || isWaiting) && styles.dimmed,
        props.style,
      ]}
    >
      {busy && <ActivityIndicator aria-hidden color={look.label} />}
      {icon && !busy && <Ionicons aria-hidden name={icon} size={20} color={look.label} />}
      {(icon || busyLabel || !busy) && (
        <Text style={[pill ? styles.pillLabel : styles.label, { color: look.label }]}>{label}</Text>
      )}
    </AccessibleButton>
  );
}

const looks = (colors: ThemeColors) =>
  ({
    brand: { rest: colors.brand, pressed: colors.brandDark, label: fixedColors.onColor },
    tinted: { rest: colors.brandLight, pressed: colors.brandLight, label: colors.brand },
    plain: { rest: 'transparent', pressed: colors.surfaceHover, label: colors.textSecondary },
    paper: { rest: fixedColors.paper, pressed: fixedColors.paper, label: fixedColors.ink },
  }) satisfies Record<Tone, object>;

const styles = StyleSheet.create({
  button: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 20,
    borderRadius: 14,
  },
  pill: { minHeight: 44, alignSelf: 'center', borderRadius: 22 },
  dimmed: { opacity: 0.6 },
  label: { ...mobileTypography.sectionTitle, flexShrink: 1, textAlign: 'center' },
  pillLabel: { ...mobileTypography.compactAction, flexShrink: 1, textAlign: 'center' },
});
