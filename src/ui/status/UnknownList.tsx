import { useTranslation } from 'react-i18next';
import type { ListAnswer } from '@/model/account/listAnswers';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { LoadState } from './LoadState';

/**
 * Loads all lists again. Ignores a failure, because the `ListAnswer` of each list tells whether the list
 * could be loaded.
 */
export const reloadLists = (): void => void accountRuntime.reloadLists().catch(() => {});

interface Props {
  answer: Exclude<ListAnswer, 'answered'>;
  /** The text to show if the list could not be loaded. */
  failure: string;
}

/**
 * Shown instead of a list that is empty on this device, until the service has confirmed that the list is
 * empty.
 */
export function UnknownList({ answer, failure }: Props) {
  const { t } = useTranslation();
  const isOffline = useNetworkStatus() === 'offline';
  if (answer === 'awaited') return <LoadState state="loading" testID="list-awaited" />;
  if (answer === 'refused') {
    return (
      <LoadState
        state="forbidden"
        title={t('machines_permission_title')}
        text={t('machines_permission_body')}
        testID="list-refused"
      />
    );
  }
  return (
    <LoadState
      state={isOffline ? 'offline' : 'failed'}
      title={isOffline ? t('machines_offline_title') : undefined}
      text={failure}
      onRetry={reloadLists}
      testID="list-failed"
      retryTestID="list-retry"
    />
  );
}
