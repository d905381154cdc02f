import { router } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { useListAnswer } from '@/model/account/listAnswers';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import { UnknownList } from '@/ui/status/UnknownList';

/**
 * Shown in place of a machine that isn't stored here. Says that the machine is gone only if the service's
 * list doesn't contain it.
 */
export function AbsentMachine() {
  const { t } = useTranslation();
  const answer = useListAnswer('machines');
  if (answer !== 'answered') {
    return <UnknownList answer={answer} failure={t('machines_load_failed_title')} />;
  }
  return (
    <LoadState
      state="empty"
      icon="desktop-outline"
      title={t('machine_not_found')}
      text={t('machine_not_found_body')}
      testID="machine-not-found"
    >
      <Button
        pill
        tone="secondary"
        label={t('go_manage_machines')}
        onPress={() => router.replace('/(main)/machines')}
      />
    </LoadState>
  );
}
