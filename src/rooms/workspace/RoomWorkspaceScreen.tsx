import { useFocusEffect, useIsFocused, useNavigation, useRouter } from 'expo-router';
import { type ReactNode, useEffect, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { os } from '@/platform/os';
import { accountRoomPorts } from '@/rooms/conversation/accountRoomPorts';
import { RoomConversationScreen } from '@/rooms/transcript/RoomConversationScreen';
import { useAuthStore } from '@/service/sign-in/authStore';
import { getRoomWorkspaceBackGestureOptions } from '@/ui/frame/backGestures';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { RoomAgentPage, WorkspaceAgentAvatar } from './RoomAgentPage';
import { RoomAgentParticipationEntry } from './RoomAgentParticipationEntry';
import { RoomWorkspaceHeader } from './RoomWorkspaceHeader';
import { RoomWorkspaceLoadState } from './RoomWorkspaceLoadState';
import { createRoomWorkspace, type RoomWorkspaceEntrance } from './roomWorkspace';
import { createRoomWorkspaceData } from './roomWorkspaceData';
import { getRoomWorkspacePageIndex } from './roomWorkspacePages';
import { WorkspacePager } from './WorkspacePager';

interface Props extends RoomWorkspaceEntrance {
  roomId: string;
}

/**
 * A room's pages: the group conversation, and for each of the user's agents a private chat. The
 * person swipes between them.
 *
 * Only the open private chat is mounted, because the chat store can hold one chat only. The group
 * conversation stays mounted once it was open, so that its uploads continue.
 */
export function RoomWorkspaceScreen(props: Props) {
  const { roomId, initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId } = props;
  const router = useRouter();
  const navigation = useNavigation();
  const goBack = useGoBack('/(main)/spaces');
  const presented = useIsFocused();
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const [state, workspace] = useModel(
    () =>
      createRoomWorkspace(accountId, createRoomWorkspaceData(accountRoomPorts(accountId, roomId)), {
        initialAgentSessionId,
        scopedAgentSessionId,
        scopedAgentIdentityId,
      }),
    [accountId, roomId, initialAgentSessionId, scopedAgentSessionId, scopedAgentIdentityId],
  );
  useFocusEffect(workspace.focus);
  const { room, members, agents, activeSessionId, activeAgent, loadState } = state;
  const [isGroupMounted, setGroupMounted] = useState(false);
  if (!activeSessionId && !isGroupMounted) setGroupMounted(true);

  useEffect(() => {
    navigation.setOptions(getRoomWorkspaceBackGestureOptions(os, activeSessionId));
  }, [navigation, activeSessionId]);

  /**
   * The workspace in which the person has pressed the button for an agent's settings. The settings
   * open when the agent's page is loaded, unless another workspace is shown by then.
   */
  const [settingsFor, setSettingsFor] = useState<object | null>(null);
  function openDetails(target: 'room' | 'agent'): void {
    Keyboard.dismiss();
    if (target === 'agent') setSettingsFor(workspace);
    else router.navigate({ pathname: '/(main)/spaces/details', params: { roomId } });
  }

  const sessionIds = agents.map(({ sessionId }) => sessionId);
  const isPageAwaited = !!activeSessionId && !activeAgent;
  const header = (
    <RoomWorkspaceHeader
      state={state}
      onBack={goBack}
      onSelect={(sessionId) => {
        setSettingsFor(null);
        workspace.select(sessionId);
      }}
      onOpenDetails={openDetails}
    />
  );
  return (
    <Screen header={header} edges={['top', 'left', 'right']} testID="room-screen">
      {!room || isPageAwaited ? (
        <RoomWorkspaceLoadState
          roomId={roomId}
          state={room ? 'loading' : loadState}
          retry={workspace.retry}
          onBack={goBack}
        />
      ) : (
        <WorkspacePager
          page={getRoomWorkspacePageIndex(sessionIds, activeSessionId)}
          onPage={workspace.selectPage}
          presented={presented}
        >
          {isGroupMounted ? (
            <RoomConversationScreen roomId={roomId} readActive={presented && !activeAgent} />
          ) : (
            <ClosedPage name={room.name}>
              <Icon name="chatbubbles-outline" size={48} tone="tertiary" />
            </ClosedPage>
          )}
          {agents.map((agent) =>
            agent === activeAgent ? (
              <RoomAgentPage
                key={agent.sessionId}
                room={room}
                agent={agent}
                presented={presented}
                onClose={workspace.closeAgent}
              />
            ) : (
              <ClosedPage key={agent.sessionId} name={agent.name}>
                <WorkspaceAgentAvatar agent={agent} size={56} />
              </ClosedPage>
            ),
          )}
        </WorkspacePager>
      )}
      <RoomAgentParticipationEntry
        roomId={roomId}
        members={members}
        agentIdentityId={activeAgent?.agentIdentityId}
        visible={settingsFor === workspace}
        loading={isPageAwaited}
        onClose={() => setSettingsFor(null)}
      />
    </Screen>
  );
}

/** What a page shows while the person is still swiping to it. */
function ClosedPage({ name, children }: { name: string; children: ReactNode }) {
  return (
    <View style={styles.closed}>
      {children}
      <Text step="secondary" tone="secondary" centred numberOfLines={2}>
        {visibleName(name)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  closed: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 32 },
});
