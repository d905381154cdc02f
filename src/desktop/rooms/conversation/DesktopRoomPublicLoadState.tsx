import { useTranslation } from 'react-i18next';
import type { RoomLoadPhase } from '@/rooms/conversation/roomConversationState';
import { RoomLoadState } from '@/rooms/transcript/RoomLoadState';
import { LoadState } from '@/ui/status/LoadState';

interface Props {
  state: RoomLoadPhase;
  offline: boolean;
  retry: () => void;
}

/** Stands in the place of a conversation that cannot be shown. Offline it offers no retry. */
export function DesktopRoomPublicLoadState({ state, offline, retry }: Props) {
  const { t } = useTranslation();
  if (state !== 'failed' || !offline) return <RoomLoadState state={state} retry={retry} />;
  return (
    <LoadState
      state="offline"
      text={t('desktop_room_offline_unavailable')}
      testID="desktop-room-public-offline"
    />
  );
}
