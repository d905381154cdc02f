import { type ComponentType, useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { ChatScreen, type ChatScreenProps } from '@/chat/ChatScreen';
import { RoomWorkspaceActivityContext } from '@/chat/RoomWorkspaceActivityContext';
import type { Room } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { serviceNowText } from '@/service/http/serviceClock';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { useAppIsSeen } from '@/sync/relay/status/useAppIsSeen';
import { Button } from '@/ui/input/Button';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { LoadState } from '@/ui/status/LoadState';
import { StatusDot } from '@/ui/status/StatusDot';
import { RoomAgentModeContext } from './RoomAgentModeContext';
import type { RoomWorkspaceAgent } from './roomWorkspacePages';

interface Props
  extends Pick<
    ChatScreenProps,
    'workspaceInitialScrollPosition' | 'onWorkspaceScrollPositionChange'
  > {
  room: Room;
  agent: RoomWorkspaceAgent;
  presented: boolean;
  /** Called by a button on the page of an agent that was removed. */
  onClose(): void;
  /** The surface's own chat screen. By default, the phone's. */
  Chat?: ComponentType<ChatScreenProps>;
}

/** The user's private chat with one of their agents in a room. */
export function RoomAgentPage(props: Props) {
  const { room, agent, presented, onClose, Chat = ChatScreen, ...position } = props;
  const { id: roomId, name: roomName } = room;
  const { sessionId, agentIdentityId, activationMode } = agent;
  const target = useMemo(
    () =>
      agentIdentityId ? { roomId, roomName, agentIdentityId, sessionId, activationMode } : null,
    [roomId, roomName, agentIdentityId, sessionId, activationMode],
  );
  const isSeen = useAppIsSeen() && presented;
  useEffect(() => {
    if (!isSeen) return;
    accountRuntime.markSessionRead(sessionId, serviceNowText()).catch(() => {});
  }, [isSeen, sessionId]);

  return (
    <RoomWorkspaceActivityContext value={presented}>
      <RoomAgentModeContext value={target}>
        <Chat
          {...position}
          embedded
          hideHeader
          sessionIdOverride={sessionId}
          workspaceRoomId={roomId}
          workspaceAgentIdentityId={agentIdentityId}
          workspaceAgentName={agent.name}
          workspaceAgentAvatar={agent.avatar}
          workspaceAgentOwnerAvatar={agent.ownerAvatar}
          workspaceAgentOwnerName={agent.ownerDisplayName}
          workspaceNotice={agent.isRemoved && <RemovedAgent name={agent.name} onClose={onClose} />}
        />
      </RoomAgentModeContext>
    </RoomWorkspaceActivityContext>
  );
}

function RemovedAgent({ name, onClose }: { name: string; onClose(): void }) {
  const { t } = useTranslation();
  return (
    <LoadState
      state="empty"
      icon="chatbubble-outline"
      title={visibleName(name)}
      text={t('desktop_agent_relationship_unavailable')}
      testID="room-agent-removed"
    >
      <Button
        pill
        tone="secondary"
        label={t('close')}
        onPress={onClose}
        testID="room-agent-removed-close"
      />
    </LoadState>
  );
}

interface AvatarProps {
  agent: RoomWorkspaceAgent;
  size: number;
  /** Marked with a dot: the agent waits for the person's answer. */
  question?: string | false;
}

/**
 * The picture of an agent or, without one, the initial of the agent's name. The owner's initial
 * would be the same for all agents here, because they belong to one person.
 */
export function WorkspaceAgentAvatar({ agent, size, question }: AvatarProps) {
  const { name, avatar, ownerAvatar } = agent;
  return (
    <View>
      <RoomIdentityAvatar agent name={name} avatar={avatar} ownerAvatar={ownerAvatar} size={size} />
      {question && <StatusDot size={8} label={question} style={styles.question} />}
    </View>
  );
}

const styles = StyleSheet.create({ question: { position: 'absolute', top: -2, right: -2 } });
