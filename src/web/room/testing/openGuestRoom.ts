import { jsonRequest } from '@/service/http/apiRequests';
import { scopedRoomApi } from '@/service/scopedRoomApi';
import { createGuestRoomComposer } from '@/web/room/composer/guestComposerModel';
import { createGuestRoomConversation } from '@/web/room/conversation/guestRoomConversation';
import { createGuestRoomClient } from '@/web/room/guestRoomClient';

/**
 * Opens a room as a member's browser does, but without events. New messages only arrive as answers to the
 * regular requests.
 */
export async function openGuestRoom(phone: string, roomId: string) {
  const proof = jsonRequest('POST', { phone, code: '123456' });
  await scopedRoomApi(roomId, `/${roomId}/scoped/verify-phone`, proof);
  const conversation = createGuestRoomConversation({
    roomId,
    client: createGuestRoomClient(roomId),
    url: '',
    openSocket: () => ({ send() {}, close() {} }),
    isHidden: () => false,
    onVisibility: () => () => {},
    openFile: async () => {},
    reload() {},
  });
  await conversation.start();
  const guestId = conversation.getState().access?.currentUser.id ?? '';
  const inputs = () => ({
    readOnly: false,
    conversation,
    members: conversation.getState().access?.members ?? [],
  });
  const composer = createGuestRoomComposer(roomId, guestId, inputs, async () => {});
  composer.start();
  return {
    composer,
    close(): void {
      composer.stop();
      conversation.stop();
    },
  };
}
