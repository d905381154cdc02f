import type { Ref } from 'react';
import { Pressable, type PressableStateCallbackType, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { secondarySurface } from '@/ui/theme/secondarySurface';
import { themedStyles } from '@/ui/theme/themedStyles';
import { desktopControlMetrics } from './desktopTokens';

export interface DesktopMachineActionProps {
  label: string;
  icon?: IconName;
  onPress(): void;
  disabled?: boolean;
  /** While the action is running, the button shows a spinner and can't be pressed. */
  busy?: boolean;
  destructive?: boolean;
  /** For a button that opens and closes something. */
  expanded?: boolean;
  compact?: boolean;
  primary?: boolean;
  actionRef?: Ref<View>;
  testID?: string;
}

/** The desktop's text button. */
export function DesktopMachineAction(props: DesktopMachineActionProps) {
  const { label, onPress, busy, destructive, expanded, compact, primary, actionRef } = props;
  const styles = useStyles();
  const disabled = !!props.disabled || !!busy;
  const tone = primary ? 'onColor' : destructive ? 'error' : 'primary';

  return (
    <Pressable
      ref={actionRef}
      role="button"
      accessibilityLabel={label}
      aria-expanded={expanded}
      aria-busy={busy}
      disabled={disabled}
      onPress={onPress}
      testID={props.testID}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.action,
        compact && styles.compact,
        primary && styles.primary,
        !disabled && (hovered || pressed) && (primary ? styles.primaryLit : styles.lit),
        !disabled && pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      {/* The invisible label keeps its space. Otherwise, "Cancel" could move under the pointer. */}
      <View style={[styles.words, busy && styles.invisible]}>
        {props.icon && <Icon name={props.icon} size={16} tone={tone} />}
        <Text step="desktop.control" tone={tone} centred>
          {label}
        </Text>
      </View>
      {busy && <Spinner aria-hidden size="small" tone={tone} style={StyleSheet.absoluteFill} />}
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  action: {
    minHeight: 44,
    marginTop: 8,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 14,
    paddingVertical: 6,
    borderRadius: desktopControlMetrics.radiusControl,
    ...secondarySurface(colors),
    outlineColor: colors.brand,
  },
  compact: {
    minHeight: desktopControlMetrics.standardControlHeight,
    marginTop: 0,
    // Keeps a column from stretching the button. The cast is needed because React Native's type doesn't know
    // `fit-content`.
    width: 'fit-content' as 'auto',
  },
  words: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  invisible: { opacity: 0 },
  lit: { backgroundColor: colors.surfaceHover },
  primary: {
    borderColor: fixedColors.action,
    backgroundColor: fixedColors.action,
    // The focus ring has nearly the colour of the button, so a gap separates them.
    outlineOffset: 2,
  },
  primaryLit: {
    borderColor: fixedColors.pressedAction,
    backgroundColor: fixedColors.pressedAction,
  },
  pressed: { opacity: 0.7 },
  disabled: { opacity: 0.45 },
}));
