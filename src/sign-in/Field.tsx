import { type ReactNode, type Ref, useState } from 'react';
import { StyleSheet, Text, TextInput, type TextInputProps, View } from 'react-native';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

interface Props extends Omit<TextInputProps, 'style' | 'onFocus' | 'onBlur'> {
  ref?: Ref<TextInput>;
  label: string;
  /** Stands before the text, set off by a line. */
  prefix?: string;
  /** Stands at the end of the field. */
  action?: ReactNode;
  invalid?: boolean;
}

/** One line of a form under its label. */
export function Field({ label, prefix, action, invalid, ...input }: Props) {
  const { colors } = useTheme();
  const [focused, setFocused] = useState(false);
  const restingBorder = focused ? colors.brand : colors.border;
  return (
    <View style={styles.field}>
      {/* The input carries the label for screen readers. */}
      <Text aria-hidden style={[styles.label, { color: colors.textSecondary }]}>
        {label}
      </Text>
      <View
        style={[
          styles.box,
          {
            backgroundColor: focused ? colors.bg : colors.surface,
            borderColor: invalid ? colors.error : restingBorder,
          },
          focused && !invalid && { boxShadow: `0px 0px 0px 3px ${colors.brandLight}` },
        ]}
      >
        {prefix && (
          <Text
            style={[styles.prefix, { color: colors.text, borderColor: colors.groupedSeparator }]}
          >
            {prefix}
          </Text>
        )}
        <TextInput
          {...input}
          accessibilityLabel={label}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
          placeholderTextColor={colors.textTertiary}
          style={[styles.input, { color: colors.text }]}
        />
        {action}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  field: { gap: 8 },
  label: { ...mobileTypography.metadata, fontWeight: '500', paddingLeft: 2 },
  box: {
    minHeight: 54,
    flexDirection: 'row',
    alignItems: 'center',
    borderWidth: 1,
    borderRadius: 14,
  },
  prefix: {
    ...mobileTypography.body,
    fontWeight: '500',
    paddingLeft: 16,
    paddingRight: 14,
    borderRightWidth: StyleSheet.hairlineWidth,
  },
  input: {
    fontSize: mobileTypography.body.fontSize,
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    paddingHorizontal: 16,
    paddingVertical: 12,
    // The box shows the focus; a browser's own ring ignores a width unless it has a style.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
});
