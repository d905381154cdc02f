import { type ReactNode, type Ref, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  type StyleProp,
  StyleSheet,
  TextInput,
  type TextInputProps,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';
import { withoutHiddenLetters } from '@/model/text/withoutHiddenLetters';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { typography } from '@/ui/theme/typography';
import { dottedHint } from './dottedHint';
import { FieldLabel } from './FieldLabel';

export interface FieldProps extends Omit<TextInputProps, 'style'> {
  ref?: Ref<TextInput>;
  label: string;
  /** Shows the label only to screen readers. For a field whose purpose is clear from the text around it. */
  hidesLabel?: boolean;
  /** Marks a field that has to be filled in, in a form that also has optional fields. */
  required?: boolean;
  /** Shown before the text, with a line between them. */
  prefix?: string;
  /** Shown at the end of the field. */
  action?: ReactNode;
  /** What is wrong with the text. Shown below the field. */
  error?: string | null;
  /** Marks the field as wrong when the error itself is shown elsewhere. */
  invalid?: boolean;
  /** Styles the box around the text. */
  style?: StyleProp<ViewStyle>;
  inputStyle?: StyleProp<TextStyle>;
}

export function Field({
  label,
  hidesLabel,
  required,
  prefix,
  action,
  error,
  invalid = !!error,
  style,
  inputStyle,
  ...input
}: FieldProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { colors } = useTheme();
  const [focused, setFocused] = useState(false);
  const selectsOnFocus = useSelectsOnFocus(input);
  return (
    <View style={styles.field}>
      {/* The input carries the label for screen readers. */}
      {!hidesLabel && (
        <FieldLabel aria-hidden required={required}>
          {label}
        </FieldLabel>
      )}
      <View
        style={[
          styles.box,
          focused && styles.focused,
          invalid ? styles.invalid : focused && styles.ring,
          style,
        ]}
      >
        {prefix ? <Text style={styles.prefix}>{prefix}</Text> : null}
        <TextInput
          placeholderTextColor={colors.textTertiary}
          // React Native for the web ignores `submitBehavior`, and knows only this older name.
          blurOnSubmit={!input.multiline && input.submitBehavior !== 'submit'}
          {...input}
          onChangeText={(text) => input.onChangeText?.(withoutHiddenLetters(text))}
          selectTextOnFocus={selectsOnFocus}
          accessibilityLabel={label}
          aria-required={required}
          accessibilityHint={required ? t('field_required') : input.accessibilityHint}
          onFocus={(event) => {
            setFocused(true);
            input.onFocus?.(event);
          }}
          onBlur={(event) => {
            setFocused(false);
            input.onBlur?.(event);
          }}
          style={[
            styles.input,
            dottedHint,
            !!action && styles.beforeAction,
            input.multiline && styles.lines,
            inputStyle,
          ]}
        />
        {action}
      </View>
      <ErrorLine text={error} />
    </View>
  );
}

/**
 * A field selects its text only if the person has not changed the text yet. Otherwise, the next letter
 * would replace everything that they have typed.
 */
function useSelectsOnFocus({ selectTextOnFocus, value }: TextInputProps): boolean {
  const [shown] = useState(value);
  return !!selectTextOnFocus && value === shown;
}

const useStyles = themedStyles((colors) => ({
  field: { gap: 8 },
  box: {
    minHeight: metrics.field.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    borderWidth: 1,
    borderRadius: metrics.field.radius,
    borderColor: colors[metrics.field.border],
    backgroundColor: colors[metrics.field.ground],
  },
  focused: { backgroundColor: colors.bg },
  ring: { borderColor: colors.brand, boxShadow: `0px 0px 0px 3px ${colors.brandLight}` },
  invalid: { borderColor: colors.error },
  prefix: {
    fontWeight: '500',
    paddingLeft: metrics.field.inset,
    paddingRight: 14,
    borderRightWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
  },
  input: {
    fontSize: typography.body.fontSize,
    color: colors.text,
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    paddingHorizontal: metrics.field.inset,
    paddingVertical: metrics.field.paddingVertical,
    // The box shows the focus, so the browser's focus ring is hidden. Browsers ignore `outlineWidth` without
    // `outlineStyle`.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  // The action has its own padding.
  beforeAction: { paddingRight: 0 },
  // Even at its greatest height, the field fits above a phone's keyboard. A longer text scrolls inside the
  // field.
  lines: { minHeight: 96, maxHeight: 220, textAlignVertical: 'top' },
}));
