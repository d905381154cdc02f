import { useTranslation } from 'react-i18next';
import { LoadState } from '@/ui/status/LoadState';

interface Props {
  state: 'loading' | 'ready' | 'failed' | 'forbidden';
  retry: () => void;
}

/** Shown instead of a room that is loading, forbidden or could not be loaded. */
export function RoomLoadState({ state, retry }: Props) {
  const { t } = useTranslation();
  if (state === 'loading') return <LoadState state="loading" testID="room-loading" />;
  if (state === 'forbidden') {
    return <LoadState state="forbidden" text={t('spaces_no_permission')} testID="room-forbidden" />;
  }
  return (
    <LoadState
      state="offline"
      text={t('spaces_load_failed')}
      onRetry={state === 'failed' ? () => retry() : undefined}
      testID="room-load-failed"
      retryTestID="room-load-retry"
    />
  );
}
