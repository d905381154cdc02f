import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, TextInput, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { metrics, rowTextStart } from '@/ui/theme/metrics';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { typography } from '@/ui/theme/typography';

interface Props {
  input: string;
  busy: boolean;
  onChange: (input: string) => void;
  onSubmit: () => void;
}

/** The row of a `Section` with the field for the pairing code. */
export function PairingCodeRow({ input, busy, onChange, onSubmit }: Props) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { t } = useTranslation();
  const [focused, setFocused] = useState(false);
  const isEmpty = !input.trim();

  return (
    <View style={styles.row}>
      <View style={styles.line} />
      <Icon name="keypad-outline" size={metrics.row.icon} tone="secondary" style={styles.icon} />
      <TextInput
        value={input}
        onChangeText={onChange}
        onSubmitEditing={onSubmit}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        readOnly={busy}
        autoCapitalize="none"
        keyboardType="ascii-capable"
        autoCorrect={false}
        returnKeyType="done"
        placeholder={t('setup_pair_code_placeholder')}
        placeholderTextColor={colors.textTertiary}
        accessibilityLabel={t('setup_pair_code_placeholder')}
        style={[styles.input, focused && styles.focused]}
        testID="add-machine-pair-code"
      />
      <AccessibleButton
        accessibilityLabel={t('setup_connect')}
        busy={busy}
        disabled={isEmpty}
        onPress={onSubmit}
        style={({ pressed }) => [styles.connect, (isEmpty || pressed) && styles.dimmed]}
        testID="add-machine-pair-submit"
      >
        {busy ? (
          <Spinner aria-hidden />
        ) : (
          <Text step="compactAction" tone="brand">
            {t('setup_connect')}
          </Text>
        )}
      </AccessibleButton>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: metrics.row.minHeight + 4,
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: metrics.row.inset,
  },
  line: {
    position: 'absolute',
    top: 0,
    left: metrics.row.lineStartAfterIcon,
    right: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors[metrics.row.line],
  },
  icon: { width: rowTextStart - metrics.row.inset },
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingHorizontal: 0,
    fontSize: typography.secondary.fontSize,
    color: colors.text,
    borderBottomWidth: 1,
    borderBottomColor: 'transparent',
    // The underline shows the focus, so the browser's own ring is hidden. `outlineWidth` only works with
    // an `outlineStyle`.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  focused: { borderBottomColor: colors.brand },
  connect: {
    minWidth: 64,
    minHeight: 44,
    paddingHorizontal: metrics.row.inset,
    alignItems: 'flex-end',
    justifyContent: 'center',
  },
  dimmed: { opacity: 0.4 },
}));
