/*
 * Picks what stands in for a room by its load state. A forbidden room is wrapped in
 * `ForbiddenRoom`, which adds the person's unsent words, while loading and failure show a plain
 * `LoadState`.
 */
import { useTranslation } from 'react-i18next';
import { LoadState } from '@/ui/status/LoadState';
import { ForbiddenRoom } from './ForbiddenRoom';

interface Props {
  roomId: string;
  state: 'loading' | 'ready' | 'failed' | 'forbidden';
  retry: () => void;
}

/** Shown instead of a room that is loading, forbidden or could not be loaded. */
export function RoomLoadState({ roomId, state, retry }: Props) {
  const { t } = useTranslation();
  if (state === 'loading') return <LoadState state="loading" testID="room-loading" />;
  if (state === 'forbidden') {
    return (
      <ForbiddenRoom roomId={roomId}>
        <LoadState state="forbidden" text={t('spaces_no_permission')} testID="room-forbidden" />
      </ForbiddenRoom>
    );
  }
  // Both `failed` and `ready` arrive here, the latter when the caller has no room to show. Only
  // `failed` passes on a retry.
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
