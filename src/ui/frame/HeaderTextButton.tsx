import { StyleSheet } from 'react-native';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import type { Tone } from '@/ui/theme/tones';

interface Props {
  label: string;
  tone?: Tone;
  /** Shows a spinner in place of the label. */
  busy?: boolean;
  disabled?: boolean;
  onPress: () => void;
  testID?: string;
}

/** A button with a text, at the end of an `AppPageHeader`. */
export function HeaderTextButton({ label, tone = 'brand', busy, disabled, ...button }: Props) {
  return (
    <AccessibleButton
      {...button}
      accessibilityLabel={label}
      busy={busy}
      disabled={disabled}
      style={({ pressed }) => [styles.button, (pressed || busy || disabled) && styles.dimmed]}
    >
      {busy ? (
        <Spinner aria-hidden />
      ) : (
        <Text step="sectionTitle" tone={tone} numberOfLines={1} maxFontSizeMultiplier={1.3}>
          {label}
        </Text>
      )}
    </AccessibleButton>
  );
}

const styles = StyleSheet.create({
  button: {
    minWidth: 48,
    minHeight: 48,
    justifyContent: 'center',
    paddingLeft: 8,
    paddingRight: 16,
  },
  dimmed: { opacity: 0.4 },
});
