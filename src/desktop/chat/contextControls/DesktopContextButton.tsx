/*
 * Provides the two looks of a toolbar control: a button with an arrow that opens a menu, and a
 * plain text of the same kind for a value that cannot be changed. Neither keeps state; the parent
 * passes `expanded` and reacts to `onPress`.
 */
import type { Ref } from 'react';
import type { PressableStateCallbackType, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  /**
   * The current value, such as the model's name. It is the visible text, and screen readers get it
   * as the hint.
   */
  label: string;
  /**
   * Names what the button is for, because the visible text shows only the value.
   */
  accessibilityLabel: string;
  expanded: boolean;
  onPress(): void;
  /**
   * The parent measures the button through this ref to find out whether a click hit it, so it must
   * reach the pressable element itself.
   */
  buttonRef: Ref<View>;
  testID: string;
}

/** Opens one of the menus in the composer's toolbar. */
export function DesktopContextButton({ label, expanded, buttonRef, ...button }: Props) {
  const styles = useStyles();
  return (
    <Pressable
      {...button}
      ref={buttonRef}
      role="button"
      accessibilityHint={label}
      aria-haspopup="menu"
      aria-expanded={expanded}
      style={({ hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.control,
        (expanded || hovered) && styles.highlighted,
      ]}
    >
      <Text step="desktop.control" tone="secondary" numberOfLines={1} style={styles.label}>
        {label}
      </Text>
      <Icon name="chevron-down" size={12} tone="tertiary" />
    </Pressable>
  );
}

/** Shown in place of the button if there is nothing to choose. */
export function DesktopContextStatus({ label, testID }: Pick<Props, 'label' | 'testID'>) {
  const styles = useStyles();
  return (
    <Text
      step="desktop.control"
      tone="tertiary"
      numberOfLines={1}
      style={styles.status}
      testID={testID}
    >
      {label}
    </Text>
  );
}

/**
 * `maxWidth` and `flexShrink` let a long name be cut to one line instead of pushing other controls
 * away. The label needs its own `flexShrink`, so that the text gives way inside the button and the
 * arrow stays visible.
 */
const useStyles = themedStyles((colors) => ({
  control: {
    height: desktopControlMetrics.compactControlHeight,
    maxWidth: 180,
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  label: { flexShrink: 1 },
  highlighted: { backgroundColor: colors.surfaceHover },
  status: { maxWidth: 180, flexShrink: 1, paddingHorizontal: 8 },
}));
