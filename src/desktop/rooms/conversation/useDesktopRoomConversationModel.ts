/*
 * Ties one room's conversation to React: it builds the conversation for an account and a room, and
 * returns its state together with the conversation itself. News about the room reaches the
 * conversation through a filter, and an effect reports whether the person is reading along. Only
 * another account or room is a reason to build a new conversation.
 */
import { useEffect } from 'react';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { bindDesktopRoomConversationPort } from '@/desktop/rooms/desktopRoomDataPort';
import { isRoomMessageRevision, subscribeRoomEvents } from '@/model/room/roomEvents';
import { onNetworkReturn } from '@/platform/onNetworkReturn';
import type {
  RoomConversation,
  RoomConversationState,
} from '@/rooms/conversation/roomConversationState';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useModel } from '@/ui/useModel';
import { createDesktopRoomConversation } from './desktopRoomConversation';

interface Inputs {
  accountId: string;
  roomId: string;
  /** Whether the person sees the conversation now. */
  active: boolean;
  /** Whether the list is at the newest message. */
  following: boolean;
}

export function useDesktopRoomConversationModel({
  accountId,
  roomId,
  active,
  following,
}: Inputs): [RoomConversationState, RoomConversation] {
  const [state, conversation] = useModel(
    () =>
      createDesktopRoomConversation({
        accountId,
        roomId,
        isSignedIn: () => useAuthStore.getState().user?.id === accountId,
        client: bindDesktopRoomConversationPort(accountId),
        subscribeRevision: (listener) =>
          subscribeRoomEvents((news) => {
            if (news.event !== 'room.replica.updated') return;
            // News that names no room is passed on too. Only news that names another room is
            // dropped.
            if ((news.roomId ?? roomId) !== roomId) return;
            listener({ onlyMessages: isRoomMessageRevision(news) });
          }),
        onNetworkReturn,
        requestSync: () => desktopAccountActions.reconcile(),
      }),
    [accountId, roomId],
  );
  // Scrolled away from the newest message, a visible conversation gets `(false, true)`. A hidden
  // one at the newest message gets `(false, false)`.
  useEffect(
    () => conversation.setActive(active && following, !following),
    [conversation, active, following],
  );
  return [state, conversation];
}
