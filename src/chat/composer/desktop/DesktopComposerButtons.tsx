import { type Ref, useState } from 'react';
import { type PressableProps, StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { pressedState } from '@/platform/screenReader';
import { Icon, type IconName } from '@/ui/Icon';
import { useTooltip } from '@/ui/input/useTooltip';
import { Spinner } from '@/ui/status/Spinner';
import { useTheme } from '@/ui/theme/theme';
import { isDesktopComposerFocusVisible } from './composerFocus';
import { type DesktopComposerControl, resolveDesktopComposerControlState } from './composerRules';

export const DESKTOP_COMPOSER_HIT_SIZE = 44;
export const DESKTOP_COMPOSER_VISUAL_SIZE = 30;
export const DESKTOP_COMPOSER_ICON_SIZE = 16;
export const DESKTOP_COMPOSER_VISUAL_RADIUS = 8;

interface ButtonProps {
  onPress(): void;
  accessibilityLabel: string;
  disabled?: boolean;
  selected?: boolean;
  testID?: string;
}

interface IconButtonProps extends ButtonProps, Pick<DesktopComposerControl, 'variant'> {
  icon: IconName;
  accessibilityHint?: string;
  /** Shows a spinner. The button can't be pressed then. */
  busy?: boolean;
  /** Shows a spinner on a button that can still be pressed. */
  spins?: boolean;
  actionRef?: Ref<View>;
}

export function DesktopComposerIconButton(props: IconButtonProps) {
  const { icon, variant, busy = false, spins = busy, selected, actionRef, ...button } = props;
  const disabled = busy || button.disabled;
  const { look, control } = useControl({ variant, disabled, selected });
  const { frameColor, iconColor, ...drawn } = look;

  const target = useTooltip(button.accessibilityLabel, actionRef);

  return (
    <Pressable
      {...button}
      {...control}
      ref={target}
      aria-busy={busy}
      style={[styles.target, styles.frame, { backgroundColor: frameColor }]}
    >
      <View style={[styles.drawn, variant === 'primary' && styles.round, drawn]}>
        {spins ? (
          <Spinner aria-hidden size={DESKTOP_COMPOSER_ICON_SIZE} color={iconColor} />
        ) : (
          <Icon name={icon} size={DESKTOP_COMPOSER_ICON_SIZE} style={{ color: iconColor }} />
        )}
      </View>
    </Pressable>
  );
}

function useControl(given: Pick<DesktopComposerControl, 'variant' | 'disabled' | 'selected'>) {
  const { colors } = useTheme();
  const [touch, setTouch] = useState({ focused: false, hovered: false, pressed: false });
  const note = (change: Partial<typeof touch>) => setTouch((held) => ({ ...held, ...change }));
  const control: PressableProps = {
    role: 'button',
    disabled: given.disabled,
    ...pressedState(given.selected),
    onFocus: ({ currentTarget }) => note({ focused: isDesktopComposerFocusVisible(currentTarget) }),
    onBlur: () => note({ focused: false }),
    onHoverIn: () => note({ hovered: true }),
    onHoverOut: () => note({ hovered: false }),
    onPressIn: () => note({ pressed: true }),
    onPressOut: () => note({ pressed: false }),
  };
  return { look: resolveDesktopComposerControlState({ colors, ...given, ...touch }), control };
}

const styles = StyleSheet.create({
  target: {
    minWidth: DESKTOP_COMPOSER_HIT_SIZE,
    minHeight: DESKTOP_COMPOSER_HIT_SIZE,
    justifyContent: 'center',
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  frame: { alignItems: 'center', borderRadius: 12 },
  drawn: {
    minWidth: DESKTOP_COMPOSER_VISUAL_SIZE,
    minHeight: DESKTOP_COMPOSER_VISUAL_SIZE,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: DESKTOP_COMPOSER_VISUAL_RADIUS,
  },
  round: { borderRadius: DESKTOP_COMPOSER_VISUAL_SIZE / 2 },
});
