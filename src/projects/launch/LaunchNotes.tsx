import { useTranslation } from 'react-i18next';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import type { MachineLaunchState } from './launchChoice';

/** The last error, and how to bring an offline machine back. */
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
