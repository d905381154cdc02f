import { useTranslation } from 'react-i18next';
import { TextInput, type TextInputProps, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { typography } from '@/ui/theme/typography';
import { AccessibleButton } from './AccessibleButton';
import { dottedHint } from './dottedHint';

interface Props {
  /** Also the placeholder. */
  label: string;
  value: string;
  onChangeText(text: string): void;
  onChange?: TextInputProps['onChange'];
  onSubmitEditing?(): void;
  onFocus?(): void;
  /** If false, the keyboard stays open after "search" is pressed. */
  blurOnSubmit?: boolean;
  autoFocus?: boolean;
  testID: string;
}

export function SearchField({ label, ...input }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.box}>
      <Icon name="search" size={18} tone="tertiary" />
      <TextInput
        {...input}
        role="searchbox"
        accessibilityLabel={label}
        placeholder={label}
        placeholderTextColor={useTheme().colors.textTertiary}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        style={[styles.input, dottedHint]}
      />
      {input.value !== '' && (
        <AccessibleButton
          accessibilityLabel={t('clear_search')}
          onPress={() => input.onChangeText('')}
          style={styles.clear}
        >
          <Icon name="close-circle" size={18} tone="tertiary" />
        </AccessibleButton>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  box: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: 12,
    borderRadius: 12,
    backgroundColor: colors.groupedSurface,
  },
  input: {
    fontSize: typography.body.fontSize,
    color: colors.text,
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    padding: 8,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  clear: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
}));
