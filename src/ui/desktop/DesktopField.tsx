import type { Ref } from 'react';
import { TextInput, type TextInputProps, View } from 'react-native';
import { RequiredMark } from '@/ui/input/RequiredMark';
import { useSelectsOnFocus } from '@/ui/input/useSelectsOnFocus';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { desktopControlMetrics, desktopTypography } from './desktopTokens';

interface Props extends Omit<TextInputProps, 'style'> {
  ref?: Ref<TextInput>;
  label: string;
  /** Only screen readers get the label: the place says what the field is for. */
  hidesLabel?: boolean;
  /** The form can't be sent without it, unlike others of its fields. */
  required?: boolean;
  /** What is wrong with the text, below it. */
  error?: string | null;
}

/** The desktop's text field, under its label. */
export function DesktopField({ label, hidesLabel, required, error, ...input }: Props) {
  const styles = useStyles();
  const { colors } = useTheme();
  const selectsOnFocus = useSelectsOnFocus(input);
  return (
    <View style={styles.field}>
      {/* The input carries the label for screen readers. */}
      {!hidesLabel && (
        <Text aria-hidden step="desktop.sectionTitle" tone="secondary">
          {label}
          {required && <RequiredMark />}
        </Text>
      )}
      <TextInput
        placeholderTextColor={colors.textTertiary}
        // In a browser the field knows `submitBehavior` only by this older name.
        blurOnSubmit={!input.multiline && input.submitBehavior !== 'submit'}
        {...input}
        selectTextOnFocus={selectsOnFocus}
        accessibilityLabel={label}
        aria-required={required}
        style={[
          styles.input,
          input.multiline && styles.lines,
          input.editable === false && styles.locked,
          !!error && styles.invalid,
        ]}
      />
      <ErrorLine text={error} />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  field: { gap: 8 },
  input: {
    ...desktopTypography.body,
    minHeight: 40,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: desktopControlMetrics.radiusControl,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.bg,
    color: colors.text,
    outlineColor: colors.brand,
  },
  lines: { minHeight: 96, textAlignVertical: 'top' },
  locked: { opacity: 0.6 },
  invalid: { borderColor: colors.error },
}));
