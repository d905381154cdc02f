import { useEffect } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useModel } from '@/ui/useModel';
import { accountRoomPorts } from './accountRoomPorts';
import { createRoomConversation } from './roomConversation';
import type { RoomConversation, RoomConversationState } from './roomConversationState';

interface Inputs {
  roomId: string;
  /** The person sees the newest messages now: app in front, screen focused, page on show. */
  active: boolean;
  /** A live message was appended. */
  onNewMessages(): void;
}

/** The signed-in account's conversation of a room, for as long as the screen lives. */
export function useRoomConversationModel({
  roomId,
  active,
  onNewMessages,
}: Inputs): [RoomConversationState, RoomConversation] {
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const [state, conversation] = useModel(
    (latest: () => Inputs['onNewMessages']) =>
      createRoomConversation({
        ...accountRoomPorts(accountId, roomId),
        onNewMessages: () => latest()(),
      }),
    [accountId, roomId],
    { inputs: onNewMessages },
  );
  useEffect(() => conversation.setActive(active), [conversation, active]);
  return [state, conversation];
}
