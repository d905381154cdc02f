import { useFocusEffect, useIsFocused } from 'expo-router';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { DesktopRoomPublicConversation } from '@/desktop/rooms/conversation/DesktopRoomPublicConversation';
import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { PageFileDrops } from '@/files/panel/PageFileDrops';
import { RoomWorkspaceLoadState } from '@/rooms/workspace/RoomWorkspaceLoadState';
import { createRoomWorkspace, type RoomWorkspaceEntrance } from '@/rooms/workspace/roomWorkspace';
import { useAuthStore } from '@/service/authStore';
import { useDesktopAvailableWidth } from '@/ui/desktop/useDesktopAvailableWidth';
import { themedStyles } from '@/ui/themedStyles';
import { useGoBack } from '@/ui/useGoBack';
import { useModel } from '@/ui/useModel';
import { DesktopRoomAgentPane } from './DesktopRoomAgentPane';
import { DesktopRoomHeader } from './DesktopRoomHeader';
import { DesktopRoomWorkspace } from './DesktopRoomWorkspace';
import { createDesktopRoomWorkspaceData } from './desktopRoomWorkspaceData';
import { getDesktopRoomWorkspaceMode } from './splitLayout';

interface Props extends RoomWorkspaceEntrance {
  roomId: string;
  /** Beside another column of its page: one pane at a time, however wide. */
  embedded?: boolean;
}

/** A room on the desktop: its conversation, and the private chats with one's own agents in it. */
export function DesktopRoomWorkspaceScreen({ roomId, embedded = false, ...entrance }: Props) {
  const { initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId } = entrance;
  const { t } = useTranslation();
  const styles = useStyles();
  const goBack = useGoBack('/(main)/spaces');
  const presented = useIsFocused();
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const { availableWidth, measureRef } = useDesktopAvailableWidth();
  const detailsButton = useRef<View>(null);
  const [state, workspace] = useModel(() => {
    const isSignedIn = () => !!accountId && useAuthStore.getState().user?.id === accountId;
    const { readWorkspace } = desktopRoomDataPort;
    return createRoomWorkspace(
      accountId,
      createDesktopRoomWorkspaceData({ accountId, roomId, isSignedIn, readWorkspace }),
      { initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId },
    );
  }, [accountId, roomId, initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId]);
  useFocusEffect(workspace.focus);

  const { room, members, agents, activeAgent, loadState } = state;
  const isSplit =
    !embedded && getDesktopRoomWorkspaceMode(availableWidth, agents.length > 0) === 'split';
  const shownAgent = activeAgent ?? (isSplit ? (agents[0] ?? null) : null);

  const title = room ? `${room.name} (${members.length})` : t('workspace_spaces');
  const header = <DesktopRoomHeader title={title} onOpenDetails={() => {}} />;
  return (
    <View ref={measureRef} style={styles.screen} testID="desktop-room-screen">
      {room ? (
        <PageFileDrops>
          <DesktopRoomWorkspace
            accountId={accountId}
            width={availableWidth}
            isSplit={isSplit}
            roomHeader={header}
            roomTitle={title}
            roomPane={
              <DesktopRoomPublicConversation
                roomId={roomId}
                readActive={presented && (isSplit || !shownAgent)}
              />
            }
            agentPane={
              shownAgent && (
                <DesktopRoomAgentPane
                  key={shownAgent.sessionId}
                  accountId={accountId}
                  room={room}
                  agent={shownAgent}
                  presented={presented}
                />
              )
            }
            agents={agents}
            shownAgent={shownAgent}
            onSelect={workspace.select}
            onOpenDetails={() => {}}
            detailsButtonRef={detailsButton}
          />
        </PageFileDrops>
      ) : (
        <>
          {header}
          <RoomWorkspaceLoadState state={loadState} retry={workspace.retry} onBack={goBack} />
        </>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({ screen: { flex: 1, backgroundColor: colors.bg } }));
