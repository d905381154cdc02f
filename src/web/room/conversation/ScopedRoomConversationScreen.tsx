import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { openUrl } from '@/platform/openUrl';
import { scopedRoomEventsUrl } from '@/service/scopedRoomApi';
import { latestGuest } from '@/service/sign-in/latestGuest';
import { openRelaySocket } from '@/sync/relay/connection/relaySocket';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import { useModel } from '@/ui/useModel';
import { createGuestRoomClient } from '@/web/room/guestRoomClient';
import { createGuestRoomConversation } from './guestRoomConversation';
import { LazyLiveRoom } from './LazyLiveRoom';
import { openGuestAttachment } from './openGuestAttachment';

interface Props {
  roomId: string;
  /** Shown instead of the notice that the access has ended. */
  unavailableFallback?: ReactNode;
  /** True if another guest was here before. The page then says who is signed in now. */
  namesGuest?: boolean;
  /** Called when another guest has signed in from another tab. This screen must then be replaced. */
  onOtherGuest(): void;
}

const openConversation = (roomId: string, onOtherGuest: () => void) =>
  createGuestRoomConversation({
    roomId,
    client: createGuestRoomClient(roomId),
    url: scopedRoomEventsUrl(roomId),
    openSocket: openRelaySocket,
    isHidden: () => getAppActivity() === 'background',
    onVisibility: subscribeAppActivity,
    openFile: openGuestAttachment,
    onSignIn: latestGuest.subscribe,
    onOtherGuest,
  });

/** One room, for a browser that has access to it. */
export function ScopedRoomConversationScreen(props: Props) {
  const { roomId, unavailableFallback, namesGuest = false, onOtherGuest } = props;
  const [state, conversation] = useModel(
    () => openConversation(roomId, onOtherGuest),
    [roomId, onOtherGuest],
  );
  const { phase, access } = state;
  if (access) {
    return (
      <LazyLiveRoom
        roomId={roomId}
        access={access}
        state={state}
        conversation={conversation}
        namesGuest={namesGuest}
      />
    );
  }
  if (phase === 'loading') return <LoadState state="loading" testID="room-loading" />;
  if (phase === 'failed') return <LoadFailed onRetry={conversation.start} />;
  return unavailableFallback ?? <AccessExpired roomId={roomId} />;
}

function LoadFailed({ onRetry }: { onRetry(): void }) {
  const { t } = useTranslation();
  return (
    <LoadState
      state="offline"
      text={t('room_browser_load_failed')}
      onRetry={onRetry}
      testID="room-load-failed"
    />
  );
}

function AccessExpired({ roomId }: { roomId: string }) {
  const { t } = useTranslation();
  const appUrl = `vantorel:///spaces/${encodeURIComponent(roomId)}`;
  return (
    <LoadState
      state="forbidden"
      title={t('scoped_room_access_expired')}
      text={t('scoped_room_access_expired_body')}
      testID="room-unavailable"
    >
      <Button pill label={t('scoped_room_open_app')} onPress={() => openUrl(appUrl)} />
    </LoadState>
  );
}
