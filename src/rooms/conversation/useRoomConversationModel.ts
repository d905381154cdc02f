import { useEffect } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useModel } from '@/ui/useModel';
import { accountRoomPorts } from './accountRoomPorts';
import { createRoomConversation } from './roomConversation';
import type { RoomConversation, RoomConversationState } from './roomConversationState';

interface Inputs {
  roomId: string;
  /**
   * Whether the person sees the conversation: the app is in front, the screen focused, the page
   * visible.
   */
  active: boolean;
  /** Whether the list is scrolled to its newest end. */
  following: boolean;
}

/** The signed-in account's conversation of a room, for as long as the screen lives. */
export function useRoomConversationModel({
  roomId,
  active,
  following,
}: Inputs): [RoomConversationState, RoomConversation] {
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const [state, conversation] = useModel(
    () => createRoomConversation(accountRoomPorts(accountId, roomId)),
    [accountId, roomId],
  );
  useEffect(
    () => conversation.setActive(active && following, !following),
    [conversation, active, following],
  );
  return [state, conversation];
}
