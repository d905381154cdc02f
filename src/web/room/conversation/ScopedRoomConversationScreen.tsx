import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { usesDesktopScopedRoomTypography } from '@/chat-page/chatFont';
import { useChatFontSize } from '@/chat-page/useChatFontSize';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { hasFinePointer, openWhenKnown } from '@/platform/browserPage';
import { openUrl } from '@/platform/openUrl';
import { runtimePlatform } from '@/platform/os';
import { declarePrivatePage } from '@/platform/pageHead';
import { scopedRoomEventsUrl } from '@/service/scopedRoomApi';
import { openRelaySocket } from '@/sync/relay/relaySocket';
import { AppPageHeader } from '@/ui/AppPageHeader';
import { Button } from '@/ui/Button';
import { ErrorLine } from '@/ui/ErrorLine';
import { HeaderIconButton } from '@/ui/HeaderIconButton';
import { LoadState } from '@/ui/LoadState';
import { Screen } from '@/ui/Screen';
import { useModel } from '@/ui/useModel';
import { ScopedRoomComposer } from '@/web/room/composer/ScopedRoomComposer';
import { ScopedRoomMenu } from '@/web/room/menu/ScopedRoomMenu';
import { createScopedRoomClient, type ScopedRoomAccess } from '@/web/room/scopedRoomClient';
import { ScopedRoomTimeline } from './ScopedRoomTimeline';
import {
  createScopedRoomConversation,
  type ScopedRoomConversation,
  type ScopedRoomState,
} from './scopedRoomConversation';

interface Props {
  roomId: string;
  /** Takes the place of the notice that the access has ended. */
  unavailableFallback?: ReactNode;
}

const openConversation = (roomId: string) =>
  createScopedRoomConversation({
    roomId,
    client: createScopedRoomClient(roomId),
    url: scopedRoomEventsUrl(roomId),
    openSocket: openRelaySocket,
    isHidden: () => getAppActivity() === 'background',
    onVisibility: subscribeAppActivity,
    openAddress: openWhenKnown,
  });

/** One room, for a browser that is let into it. */
export function ScopedRoomConversationScreen({ roomId, unavailableFallback }: Props) {
  const [state, conversation] = useModel(() => openConversation(roomId), [roomId]);
  const { phase, access } = state;
  if (access) return <LiveRoom {...{ roomId, access, state, conversation }} />;
  if (phase === 'loading') return <LoadState state="loading" testID="room-loading" />;
  return unavailableFallback ?? <AccessExpired roomId={roomId} />;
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

interface LiveProps {
  roomId: string;
  access: ScopedRoomAccess;
  state: ScopedRoomState;
  conversation: ScopedRoomConversation;
}

function LiveRoom({ roomId, access, state, conversation }: LiveProps) {
  const { room, currentUser, members } = access;
  const { t } = useTranslation();
  const [desktopDensity] = useState(() =>
    usesDesktopScopedRoomTypography(runtimePlatform, hasFinePointer()),
  );
  const { typography } = useChatFontSize({ desktopDensity });
  const [menuOpen, setMenuOpen] = useState(false);
  const pageTitle = `${room.name} · ${t('app_name')}`;
  useEffect(() => declarePrivatePage(pageTitle), [pageTitle]);

  return (
    <Screen
      testID="room-conversation"
      header={
        <AppPageHeader
          title={room.name}
          trailing={
            <HeaderIconButton
              icon="ellipsis-horizontal"
              label={t('more')}
              onPress={() => setMenuOpen(true)}
              testID="room-more"
            />
          }
        />
      }
    >
      <ScopedRoomTimeline
        messages={state.messages}
        members={members}
        currentUserId={currentUser.id}
        typography={typography}
        hasOlder={state.hasOlder}
        loadingOlder={state.loadingOlder}
        loadOlder={conversation.loadOlder}
        arrival={state.arrival}
        onOpenAttachment={conversation.openAttachment}
      />
      <View>
        <ScopedRoomComposer
          roomId={roomId}
          currentUserId={currentUser.id}
          currentUserName={currentUser.name}
          members={members}
          readOnly={room.status !== 'active'}
          typography={typography}
          send={conversation.send}
        />
        <ErrorLine
          centred
          text={state.attachmentFailed ? t('scoped_room_attachment_failed') : null}
          style={styles.error}
          testID="room-attachment-error"
        />
      </View>
      {menuOpen && (
        <ScopedRoomMenu
          access={access}
          onJoinPolicy={conversation.setJoinPolicy}
          onClose={() => setMenuOpen(false)}
        />
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({ error: { paddingHorizontal: 16, paddingBottom: 8 } });
