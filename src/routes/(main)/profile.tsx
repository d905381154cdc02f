import { useTranslation } from 'react-i18next';
import { StyleSheet, Text } from 'react-native';
import { alert } from '@/platform/dialogs';
import { useAuthStore } from '@/service/authStore';
import { BareScreen } from '@/shell/BareScreen';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

export default function ProfileRoute() {
  const { t } = useTranslation();
  const { colors } = useTheme();

  const confirmLogout = () =>
    alert(t('logout'), undefined, [
      { text: t('cancel'), style: 'cancel' },
      { text: t('logout'), style: 'destructive', onPress: useAuthStore.getState().logout },
    ]);

  return (
    <BareScreen title={t('settings')} icon="settings-outline">
      <AccessibleButton
        onPress={confirmLogout}
        style={[styles.logout, { borderColor: colors.border }]}
        testID="logout"
      >
        <Text style={[mobileTypography.compactAction, { color: colors.errorText }]}>
          {t('logout')}
        </Text>
      </AccessibleButton>
    </BareScreen>
  );
}

const styles = StyleSheet.create({
  logout: {
    minHeight: 48,
    marginTop: 24,
    paddingHorizontal: 32,
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 12,
  },
});
