import { Pressable, StyleSheet, View } from 'react-native';
import { pressedState } from '@/platform/screenReader';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  icon: IconName;
  label: string;
  active?: boolean;
  destructive?: boolean;
  disabled?: boolean;
  onPress(): void;
  testID: string;
}

export function CallControl({ icon, label, active, destructive, ...button }: Props) {
  const styles = useStyles();
  return (
    <Pressable
      {...button}
      role="button"
      accessibilityLabel={label}
      {...pressedState(active)}
      style={({ pressed }) => [
        styles.control,
        pressed && styles.pressed,
        button.disabled && styles.disabled,
      ]}
    >
      <View style={[styles.face, active && styles.active, destructive && styles.destructive]}>
        <Icon name={icon} tone={destructive ? 'onColor' : active ? 'brand' : 'primary'} />
      </View>
      <Text step="metadata" tone="secondary" centred maxFontSizeMultiplier={1.3}>
        {label}
      </Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  control: { flex: 1, alignItems: 'center', gap: 8 },
  pressed: { opacity: 0.68 },
  disabled: { opacity: 0.5 },
  face: {
    width: 58,
    height: 58,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 29,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  active: { backgroundColor: colors.brandLight },
  destructive: { backgroundColor: colors.error, borderColor: colors.error },
}));
