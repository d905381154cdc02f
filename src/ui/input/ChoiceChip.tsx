import type { ReactNode } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { surface } from '@/platform/surface';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';

export interface ChoiceChipProps {
  label: string;
  selected: boolean;
  onPress: () => void;
  disabled?: boolean;
  /** Dimmed, but it can still be pressed, so that the screen can say why this choice is not available. */
  unavailable?: boolean;
  accessibilityHint?: string;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

const isDesktop = surface === 'desktop';

/** One choice among a few, in a `ChoiceGroup`. */
export function ChoiceChip({ label, selected, unavailable, ...chip }: ChoiceChipProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...chip}
      role="radio"
      accessibilityLabel={label}
      aria-checked={selected}
      style={({ pressed }) => [
        styles.chip,
        selected && (isDesktop ? styles.selectedOnDesktop : styles.selected),
        pressed && styles.pressed,
        (chip.disabled || unavailable) && styles.dimmed,
        chip.style,
      ]}
    >
      <Text
        step="compactAction"
        tone={selected && !isDesktop ? 'brand' : 'primary'}
        style={styles.label}
      >
        {label}
      </Text>
    </Pressable>
  );
}

interface ChoiceGroupProps {
  label: string;
  required?: boolean;
  children: ReactNode;
}

/** Chips side by side, on as many lines as they need. The label is for screen readers. */
export function ChoiceGroup({ label, required, children }: ChoiceGroupProps) {
  const styles = useStyles();
  return (
    <View
      role="radiogroup"
      accessibilityLabel={label}
      aria-required={required}
      style={styles.group}
    >
      {children}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  group: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: {
    minHeight: metrics.control.minHeight,
    maxWidth: '100%',
    justifyContent: 'center',
    paddingHorizontal: metrics.field.inset,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: metrics.field.radius,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  selected: { borderColor: colors.brand, backgroundColor: colors.brandLight },
  selectedOnDesktop: { backgroundColor: colors.selectionBackground },
  pressed: { opacity: 0.7 },
  dimmed: { opacity: 0.55 },
  label: { fontWeight: '500' },
}));
