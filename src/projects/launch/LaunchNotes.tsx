import { useTranslation } from 'react-i18next';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import type { MachineLaunchState } from './launchChoice';

/** Shows the last error, and for an offline machine how to bring it back online. */
export function LaunchNotes({ error, machine }: Pick<MachineLaunchState, 'error' | 'machine'>) {
  const { t } = useTranslation();
  return (
    <>
      <ErrorLine text={error} centred testID="launch-error" />
      {!machine.online && (
        <Text step="metadata" tone="secondary" centred>
          {t('machine_offline_restart_hint')}
        </Text>
      )}
    </>
  );
}
