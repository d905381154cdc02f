import { useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { SignOutButton } from '@/settings/SignOutButton';
import { BareScreen } from '@/shell/BareScreen';
import { HeaderIconButton } from '@/ui/HeaderIconButton';

/** Of the settings there are the scanner and signing out. */
export function BareSettingsScreen() {
  const { t } = useTranslation();
  const router = useRouter();
  return (
    <BareScreen
      testID="settings-screen"
      title="settings"
      icon="settings-outline"
      text="bare_settings"
      trailing={
        <HeaderIconButton
          icon="scan-outline"
          label={t('scan_code')}
          onPress={() => router.navigate('/(main)/scan')}
          testID="open-scan"
        />
      }
    >
      <SignOutButton />
    </BareScreen>
  );
}
