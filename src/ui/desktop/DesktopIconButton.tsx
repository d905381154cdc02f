/*
 * Draws a square button that holds just an icon. The label isn't shown in it: it becomes the name
 * for screen readers and goes to the tooltip hook, whose returned ref the button takes. The press
 * handler, the disabled state and the test ID are passed on to the Pressable unchanged.
 */
import type { Ref } from 'react';
import { Pressable, type PressableStateCallbackType, type View } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { useTooltip } from '@/ui/input/useTooltip';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { Tone } from '@/ui/theme/tones';
import { desktopControlMetrics } from './desktopTokens';

interface Props {
  icon: IconName;
  label: string;
  onPress?(): void;
  disabled?: boolean;
  tone?: Tone;
  buttonRef?: Ref<View>;
  testID?: string;
}

export function DesktopIconButton({ icon, label, tone, buttonRef, ...button }: Props) {
  const styles = useStyles();
  // The caller's ref goes through the hook because the Pressable takes a single ref, and the
  // tooltip needs it too.
  const target = useTooltip(label, buttonRef);
  return (
    <Pressable
      {...button}
      ref={target}
      role="button"
      accessibilityLabel={label}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.button,
        (hovered || pressed) && styles.lit,
        pressed && styles.pressed,
        button.disabled && styles.disabled,
      ]}
    >
      <Icon name={icon} size={desktopControlMetrics.iconGlyphSize} tone={tone ?? 'secondary'} />
    </Pressable>
  );
}

/**
 * The button lists `disabled` after `pressed`, so an opacity of 0.45 wins over 0.62 if both apply.
 */
const useStyles = themedStyles((colors) => ({
  button: {
    width: desktopControlMetrics.iconButtonSize,
    height: desktopControlMetrics.iconButtonSize,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: desktopControlMetrics.radiusControl,
    outlineColor: colors.brand,
  },
  lit: { backgroundColor: colors.surfaceHover },
  pressed: { opacity: 0.62 },
  disabled: { opacity: 0.45 },
}));
