import { StyleSheet } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';

interface Props {
  /** Read out by screen readers, since the button shows only an icon. */
  label: string;
  busy?: boolean;
  disabled?: boolean;
  onPress: () => void;
  testID?: string;
}

export function RefreshButton({ label, ...button }: Props) {
  return (
    <AccessibleButton
      {...button}
      accessibilityLabel={label}
      style={({ pressed }) => [styles.button, (pressed || button.disabled) && styles.dimmed]}
    >
      {button.busy ? <Spinner aria-hidden /> : <Icon name="refresh" size={20} tone="brand" />}
    </AccessibleButton>
  );
}

const styles = StyleSheet.create({
  button: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.4 },
});
