import { router } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';

export function FirstMachineSetupPanel() {
  const { t } = useTranslation();
  return (
    <LoadState
      state="empty"
      icon="desktop-outline"
      title={t('no_machines')}
      text={t('setup_own_computer_hint')}
      testID="first-machine-setup"
    >
      <Button
        icon="add"
        label={t('add_machine')}
        onPress={() => router.navigate('/(main)/add-machine')}
      />
    </LoadState>
  );
}
