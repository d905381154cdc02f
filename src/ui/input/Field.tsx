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
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { typography } from '@/ui/theme/typography';
import { dottedHint } from './dottedHint';
import { FieldLabel } from './FieldLabel';
import { useSelectsOnFocus } from './useSelectsOnFocus';

export interface FieldProps extends Omit<TextInputProps, 'style'> {
  ref?: Ref<TextInput>;
  label: string;
  /** Only screen readers get the label: the place says what the field is for. */
  hidesLabel?: boolean;
  /** The form can't be sent without it, unlike others of its fields. */
  required?: boolean;
  /** Stands before the text, set off by a line. */
  prefix?: string;
  /** Stands at the end of the field. */
  action?: ReactNode;
  /** What is wrong with the text, below it. */
  error?: string | null;
  /** Marks the field where what is wrong is said elsewhere. */
  invalid?: boolean;
  /** Styles the box around the text. */
  style?: StyleProp<ViewStyle>;
  inputStyle?: StyleProp<TextStyle>;
}

/** A text field under its label. */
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
          // In a browser the field knows `submitBehavior` only by this older name.
          blurOnSubmit={!input.multiline && input.submitBehavior !== 'submit'}
          {...input}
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
    paddingVertical: metrics.field.lineInset,
    // The box shows the focus; a browser's own ring ignores a width unless it has a style.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  // The action keeps its own distance.
  beforeAction: { paddingRight: 0 },
  // It fits above a phone's keyboard. A longer text scrolls inside.
  lines: { minHeight: 96, maxHeight: 220, textAlignVertical: 'top' },
}));
