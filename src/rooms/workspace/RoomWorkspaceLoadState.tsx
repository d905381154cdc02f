import { useTranslation } from 'react-i18next';
import { ForbiddenRoom } from '@/rooms/transcript/ForbiddenRoom';
import { RoomLoadState } from '@/rooms/transcript/RoomLoadState';
import { RecordGone } from '@/ui/frame/RecordGone';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import type { RoomWorkspaceData } from './roomWorkspaceLoader';

interface Props {
  roomId: string;
  state: RoomWorkspaceData['loadState'];
  retry: () => void;
  onBack: () => void;
}

/** Shown instead of a room's pages while the room is loading, or if it could not be loaded. */
export function RoomWorkspaceLoadState({ roomId, state, retry, onBack }: Props) {
  const { t } = useTranslation();
  if (state !== 'unavailable') return <RoomLoadState roomId={roomId} state={state} retry={retry} />;
  return (
    <ForbiddenRoom roomId={roomId}>
      <LoadState
        state="forbidden"
        title={t('spaces_unavailable_title')}
        text={t('spaces_unavailable_body')}
        testID="room-unavailable"
      >
        <RecordGone />
        <Button pill tone="secondary" label={t('back')} onPress={onBack} />
      </LoadState>
    </ForbiddenRoom>
  );
}
