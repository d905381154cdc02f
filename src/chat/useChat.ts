import { useFocusEffect } from 'expo-router';
import { useCallback, useContext } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useModel } from '@/ui/useModel';
import type { Chat, ChatPorts, ChatView } from './chat';
import { chatOf } from './chatOf';
import { phoneChatPorts } from './phoneChatPorts';
import { RoomWorkspaceActivityContext } from './RoomWorkspaceActivityContext';
import type { ChatWorkspace } from './session/chatSessionContext';

const nothing = () => null;

/**
 * The chat of a session. `ports` differ between the surfaces. Changes of the chat never redraw the
 * calling component, since each part of the screen subscribes to its own model.
 */
export function useChat(
  sessionId: string,
  workspace: ChatWorkspace,
  view: ChatView,
  ports: ChatPorts = phoneChatPorts,
): Chat {
  const { workspaceRoomId, workspaceAgentIdentityId } = workspace;
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const [, chat] = useModel(
    (latestView: () => ChatView) => {
      const address = { accountId, sessionId, workspaceRoomId, workspaceAgentIdentityId };
      return chatOf(address, ports, latestView);
    },
    [accountId, sessionId, workspaceRoomId, workspaceAgentIdentityId, ports],
    { inputs: view, select: nothing },
  );
  const isActive = useContext(RoomWorkspaceActivityContext);
  useFocusEffect(
    useCallback(() => (isActive ? chat.history.present() : undefined), [chat, isActive]),
  );
  return chat;
}
