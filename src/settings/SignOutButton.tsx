import { useTranslation } from 'react-i18next';
import { StyleSheet, Text } from 'react-native';
import { alert } from '@/platform/dialogs';
import { signOut } from '@/settings/signOut';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

export function SignOutButton() {
  const { t } = useTranslation();
  const { colors } = useTheme();

  const askFirst = () =>
    alert(t('logout'), undefined, [
      { text: t('cancel'), style: 'cancel' },
      { text: t('logout'), style: 'destructive', onPress: signOut },
    ]);

  return (
    <AccessibleButton
      onPress={askFirst}
      testID="logout"
      style={({ pressed }) => [
        styles.button,
        { borderColor: colors.groupedSeparator },
        pressed && { backgroundColor: colors.surfaceHover },
      ]}
    >
      <Text style={[mobileTypography.compactAction, { color: colors.errorText }]}>
        {t('logout')}
      </Text>
    </AccessibleButton>
  );
}

const styles = StyleSheet.create({
  button: {
    minHeight: 48,
    marginTop: 24,
    paddingHorizontal: 32,
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 12,
  },
});
