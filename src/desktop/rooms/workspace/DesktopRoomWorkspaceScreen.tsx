import { useFocusEffect, useIsFocused } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { DesktopChatScreen } from '@/desktop/chat/DesktopChatScreen';
import { SelectionCountContext } from '@/desktop/chat/SelectionCountContext';
import { DesktopRoomAgentDetailsDialog } from '@/desktop/rooms/agents/DesktopRoomAgentDetailsDialog';
import { DesktopRoomPublicConversation } from '@/desktop/rooms/conversation/DesktopRoomPublicConversation';
import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { DesktopRoomDetailsDialog } from '@/desktop/rooms/management/DesktopRoomDetailsDialog';
import { useDesktopRoomRename } from '@/desktop/rooms/management/useDesktopRoomRename';
import { resolveDesktopRoomPermissions } from '@/rooms/roomPermissions';
import { RoomAgentPage } from '@/rooms/workspace/RoomAgentPage';
import { RoomWorkspaceLoadState } from '@/rooms/workspace/RoomWorkspaceLoadState';
import { createRoomWorkspace, type RoomWorkspaceEntrance } from '@/rooms/workspace/roomWorkspace';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useDesktopAvailableWidth } from '@/ui/desktop/useDesktopAvailableWidth';
import { useGoBack } from '@/ui/frame/useGoBack';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { useSteadyChoice } from '@/ui/useSteadyChoice';
import { DesktopRoomHeader } from './DesktopRoomHeader';
import { DesktopRoomWorkspace } from './DesktopRoomWorkspace';
import { createDesktopRoomWorkspaceData } from './desktopRoomWorkspaceData';
import { getDesktopRoomWorkspaceMode } from './splitLayout';
import { useLeaveDeletedRoom } from './useLeaveDeletedRoom';

interface Props extends RoomWorkspaceEntrance {
  roomId: string;
  /** Whether the page has another column beside the room. Room and agent are then never side by side. */
  embedded?: boolean;
  /**
   * False if the page, and not the person, has chosen the room. The composer then does not get the cursor.
   */
  isChosen?: boolean;
}

/** A room on the desktop: its conversation, and the private chats with the person's agents in it. */
export function DesktopRoomWorkspaceScreen({ roomId, ...props }: Props) {
  const { embedded = false, isChosen = true, ...entrance } = props;
  const { initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId } = entrance;
  const { t } = useTranslation();
  const styles = useStyles();
  const goBack = useGoBack('/(main)/spaces');
  const presented = useIsFocused();
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const { availableWidth, measureRef } = useDesktopAvailableWidth();
  const [state, workspace] = useModel(() => {
    const isSignedIn = () => !!accountId && useAuthStore.getState().user?.id === accountId;
    const { readRoom, readMembers } = desktopRoomDataPort;
    return createRoomWorkspace(
      accountId,
      createDesktopRoomWorkspaceData({ accountId, roomId, isSignedIn, readRoom, readMembers }),
      { initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId },
    );
  }, [accountId, roomId, initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId]);
  useFocusEffect(workspace.focus);
  useLeaveDeletedRoom(`${accountId} ${roomId}`, state, presented && !embedded);

  const { room, members, agents, activeSessionId, activeAgent, loadState } = state;
  const isSplit =
    !embedded && getDesktopRoomWorkspaceMode(availableWidth, agents.length > 0) === 'split';
  const [firstAgent, chooseFirstAgent] = useSteadyChoice(
    agents,
    ({ membershipId }) => membershipId,
  );
  const shownAgent = activeAgent ?? (isSplit ? (firstAgent ?? null) : null);

  // If two conversations are side by side, only the one that was selected last may take the cursor. The
  // other one gets null as its selection count.
  const [choice, setChoice] = useState({
    sessionId: initialAgentSessionId ?? null,
    selectionCount: 0,
  });
  const selectionCountOf = (sessionId: string | null) =>
    (isChosen || choice.selectionCount > 0) && choice.sessionId === sessionId
      ? choice.selectionCount
      : null;
  function choose(sessionId: string | null): void {
    workspace.select(sessionId);
    setChoice({ sessionId, selectionCount: choice.selectionCount + 1 });
  }

  /** In a narrower window, only the selected pane stays. So this has to be the one that was used last. */
  function selectUsed(sessionId: string | null): void {
    if (shownAgent) chooseFirstAgent(shownAgent.membershipId);
    workspace.select(sessionId);
  }
  // This pane also gets the cursor when the person comes back from another page.
  useEffect(() => {
    if (!presented) setChoice((last) => ({ ...last, sessionId: activeSessionId }));
  }, [presented, activeSessionId]);

  const header = useRef<View>(null);
  const [details, setDetails] = useState<'room' | 'agent' | null>(null);
  const openRoomDetails = () => setDetails('room');
  const closeDetails = () => setDetails(null);
  const rename = useDesktopRoomRename(roomId, room?.name ?? '', header);
  const { canManage } = resolveDesktopRoomPermissions(accountId, room, members);

  // The members are loaded after the room. Until then, the title is the name without a number.
  const count = members.length > 0 ? ` (${members.length})` : '';
  const title = room ? `${room.name}${count}` : t('workspace_spaces');
  const roomHeader = (
    <DesktopRoomHeader
      title={title}
      titleRef={header}
      onOpenDetails={openRoomDetails}
      onRename={canManage ? rename.open : undefined}
    />
  );
  return (
    <View ref={measureRef} style={styles.screen} testID="desktop-room-screen">
      {room ? (
        <DesktopRoomWorkspace
          accountId={accountId}
          width={availableWidth}
          isSplit={isSplit}
          roomHeader={roomHeader}
          roomTitle={title}
          roomPane={
            <DesktopRoomPublicConversation
              roomId={roomId}
              readActive={presented && (isSplit || !shownAgent)}
              selectionCount={selectionCountOf(null)}
            />
          }
          agentPane={
            shownAgent && (
              <SelectionCountContext value={selectionCountOf(shownAgent.sessionId)}>
                <RoomAgentPage
                  key={shownAgent.sessionId}
                  Chat={DesktopChatScreen}
                  room={room}
                  agent={shownAgent}
                  presented={presented}
                />
              </SelectionCountContext>
            )
          }
          agents={agents}
          shownAgent={shownAgent}
          onSelect={choose}
          onUse={selectUsed}
          onOpenDetails={setDetails}
        />
      ) : (
        <>
          <View style={styles.header}>{roomHeader}</View>
          <RoomWorkspaceLoadState state={loadState} retry={workspace.retry} onBack={goBack} />
        </>
      )}
      {details === 'room' && <DesktopRoomDetailsDialog roomId={roomId} onClose={closeDetails} />}
      {details === 'agent' && shownAgent?.agentIdentityId && (
        <DesktopRoomAgentDetailsDialog
          roomId={roomId}
          agentIdentityId={shownAgent.agentIdentityId}
          onClose={closeDetails}
        />
      )}
      {rename.dialog}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { borderBottomWidth: StyleSheet.hairlineWidth, borderColor: colors.groupedSeparator },
}));
