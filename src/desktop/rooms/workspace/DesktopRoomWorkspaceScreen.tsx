import { useFocusEffect, useIsFocused } from 'expo-router';
import { useEffect, useRef, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { desktopAgentConversations } from '@/agents/detail/agentRooms';
import { DesktopChatScreen } from '@/desktop/chat/DesktopChatScreen';
import { SelectionCountContext } from '@/desktop/chat/SelectionCountContext';
import { DesktopRoomPublicConversation } from '@/desktop/rooms/conversation/DesktopRoomPublicConversation';
import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { useDesktopRoomRename } from '@/desktop/rooms/management/useDesktopRoomRename';
import { uncoverSession } from '@/desktop/window/navigation/openWorkers';
import { roomRowPresses } from '@/desktop/window/navigation/roomRowPresses';
import {
  getAgentListSnapshot,
  subscribeAgentListSnapshots,
} from '@/model/stores/agentListSnapshot';
import { resolveDesktopRoomPermissions } from '@/rooms/roomPermissions';
import { RoomAgentPage } from '@/rooms/workspace/RoomAgentPage';
import { RoomWorkspaceLoadState } from '@/rooms/workspace/RoomWorkspaceLoadState';
import { createRoomWorkspace, type RoomWorkspaceEntrance } from '@/rooms/workspace/roomWorkspace';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useDesktopAvailableWidth } from '@/ui/desktop/useDesktopAvailableWidth';
import { useGoBack } from '@/ui/frame/useGoBack';
import { LoadState } from '@/ui/status/LoadState';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useLatest } from '@/ui/useLatest';
import { useModel } from '@/ui/useModel';
import { DesktopRoomHeader } from './DesktopRoomHeader';
import { DesktopRoomWorkspace } from './DesktopRoomWorkspace';
import { createDesktopRoomWorkspaceData } from './desktopRoomWorkspaceData';
import { getDesktopRoomWorkspaceMode } from './splitLayout';
import { useDetailsDialog } from './useDetailsDialog';
import { useLeaveDeletedRoom } from './useLeaveDeletedRoom';
import { usePaneSelection } from './usePaneSelection';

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
  const hasSpaceForBoth =
    !embedded && getDesktopRoomWorkspaceMode(availableWidth, true) === 'split';
  const [state, workspace] = useModel(
    (hasSpaceForBoth: () => boolean) => {
      const isSignedIn = () => !!accountId && useAuthStore.getState().user?.id === accountId;
      const { readRoom, readMembers } = desktopRoomDataPort;
      return createRoomWorkspace(
        accountId,
        createDesktopRoomWorkspaceData({ accountId, roomId, isSignedIn, readRoom, readMembers }),
        { initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId },
        hasSpaceForBoth,
      );
    },
    [accountId, roomId, initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId],
    { inputs: hasSpaceForBoth },
  );
  useFocusEffect(workspace.focus);
  useLeaveDeletedRoom(`${accountId} ${roomId}`, state, presented && !embedded);

  const { room, members, agents, activeSessionId, activeAgent, lastAgent, loadState } = state;
  const isAgentListed = useHasAgentIn(roomId, accountId);
  // If the members can't be loaded, the room gets the whole width.
  const isAgentLoading = isAgentListed && !state.membersLoaded && !state.hasAsked;
  const isSplit = hasSpaceForBoth && (agents.length > 0 || isAgentLoading);
  const shownAgent = isSplit ? lastAgent : activeAgent;
  const isAgentAwaited = !!activeSessionId && !activeAgent;

  const { selectionCountOf, noteSelection } = usePaneSelection({
    initialSessionId: initialAgentSessionId,
    activeSessionId,
    isChosen,
    presented,
  });
  function choose(sessionId: string | null): void {
    workspace.select(sessionId);
    if (sessionId) uncoverSession(sessionId);
    noteSelection(sessionId);
  }

  const latest = useLatest({ choose, isOpen: presented && !embedded });
  useEffect(
    () =>
      roomRowPresses.subscribe((pressedId) => {
        if (pressedId === roomId && latest().isOpen) latest().choose(null);
      }),
    [roomId, latest],
  );

  const details = useDetailsDialog(roomId, agents);
  const header = useRef<View>(null);
  const rename = useDesktopRoomRename(roomId, room?.name ?? '', header);
  const { canManage } = resolveDesktopRoomPermissions(accountId, room, members);

  // The members are loaded after the room. Until then, the title is the name without a number.
  const count = members.length > 0 ? ` (${members.length})` : '';
  const title = room ? `${room.name}${count}` : t('workspace_spaces');
  const roomHeader = (
    <DesktopRoomHeader
      title={title}
      titleRef={header}
      onOpenDetails={() => details.open(null)}
      onRename={canManage ? rename.open : undefined}
    />
  );
  return (
    <View ref={measureRef} style={styles.screen} testID="desktop-room-screen">
      {room && !isAgentAwaited ? (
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
            shownAgent ? (
              <SelectionCountContext value={selectionCountOf(shownAgent.sessionId)}>
                <RoomAgentPage
                  key={shownAgent.sessionId}
                  Chat={DesktopChatScreen}
                  room={room}
                  agent={shownAgent}
                  presented={presented}
                  onClose={workspace.closeAgent}
                />
              </SelectionCountContext>
            ) : (
              isSplit && <LoadState state="loading" />
            )
          }
          agents={agents}
          shownAgent={shownAgent}
          onSelect={choose}
          // In a narrower window, only the selected pane stays.
          onUse={workspace.select}
          onOpenDetails={details.open}
        />
      ) : (
        <>
          <View style={styles.header}>{roomHeader}</View>
          <RoomWorkspaceLoadState
            roomId={roomId}
            state={room ? 'loading' : loadState}
            retry={workspace.retry}
            onBack={goBack}
          />
        </>
      )}
      {details.dialog}
      {rename.dialog}
    </View>
  );
}

/**
 * Whether the person has an agent in the room, by the account's list of agents. This list is loaded before the
 * room's members, so that a room opens with the space for the agent's pane.
 */
function useHasAgentIn(roomId: string, accountId: string): boolean {
  const agents = useSyncExternalStore(subscribeAgentListSnapshots, () =>
    getAgentListSnapshot(accountId),
  );
  return !!agents?.some((agent) => desktopAgentConversations(agent, roomId).length > 0);
}

const useStyles = themedStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { borderBottomWidth: StyleSheet.hairlineWidth, borderColor: colors.groupedSeparator },
}));
