import type { Ref } from 'react';
import type { PressableStateCallbackType, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Icon, type IconName } from '@/ui/Icon';
import { useTooltip } from '@/ui/input/useTooltip';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  icon: IconName;
  label: string;
  hint?: string;
  dimmed?: boolean;
  onPress(): void;
  buttonRef?: Ref<View>;
  testID?: string;
}

export function SidebarIconButton({ icon, label, hint, dimmed, buttonRef, ...button }: Props) {
  const styles = useStyles();
  const target = useTooltip(label, buttonRef);
  return (
    <Pressable
      {...button}
      ref={target}
      role="button"
      accessibilityLabel={label}
      accessibilityHint={hint}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.button,
        (hovered || pressed) && styles.highlighted,
        dimmed && styles.dimmed,
      ]}
    >
      <Icon name={icon} size={desktopControlMetrics.iconGlyphSize} tone="secondary" />
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    width: desktopControlMetrics.compactControlHeight,
    height: desktopControlMetrics.compactControlHeight,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  highlighted: { backgroundColor: colors.selectionBackgroundInactive },
  dimmed: { opacity: 0.45 },
}));
