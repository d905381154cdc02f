import type { Ref } from 'react';
import type { PressableProps, View } from 'react-native';
import { Pressable } from '@/platform/pressable';

export interface AccessibleButtonProps extends PressableProps {
  ref?: Ref<View>;
  /** While the button's action is running, screen readers say so and the button can't be pressed. */
  busy?: boolean;
}

export function AccessibleButton({
  busy = false,
  disabled,
  onPress,
  accessibilityState,
  ...rest
}: AccessibleButtonProps) {
  const inert = busy || !!disabled;
  return (
    <Pressable
      {...rest}
      role="button"
      accessibilityState={{ ...accessibilityState, busy, disabled: inert }}
      aria-busy={busy}
      disabled={inert}
      onPress={inert ? undefined : onPress}
    />
  );
}
