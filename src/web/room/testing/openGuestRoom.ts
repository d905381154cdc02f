import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { getApiBaseUrl } from '@/service/http/httpClient';
import { changeRoomAsGuest } from '@/service/scopedRoomApi';
import { createGuestRoomComposer } from '@/web/room/composer/guestComposerModel';
import { createGuestRoomConversation } from '@/web/room/conversation/guestRoomConversation';
import { createGuestRoomClient } from '@/web/room/guestRoomClient';

/** Opens an invitation's link, as the browser does. The service keeps the invitation in a cookie. */
export async function openInvitation(roomId: string, token: string): Promise<void> {
  const url = `${getApiBaseUrl()}/spaces/${roomId}?invite=${token}`;
  await fetch(url, { credentials: 'include', redirect: 'manual' });
}

/**
 * Opens a room as a member's browser does, but without events. New messages only arrive as answers to the
 * regular requests.
 */
export async function openGuestRoom(phone: string, roomId: string) {
  await changeRoomAsGuest(roomId)(
    (send) =>
      send('POST /room-browser/:roomId/scoped/verify-phone', { roomId }, { phone, code: '123456' }),
    'repeatable',
  );
  const conversation = createGuestRoomConversation({
    roomId,
    client: createGuestRoomClient(roomId),
    url: '',
    openSocket: () => ({ send() {}, close() {} }),
    isHidden: () => getAppActivity() === 'background',
    onVisibility: subscribeAppActivity,
    openFile: async () => {},
    onSignIn: () => () => {},
    onOtherGuest() {},
  });
  await conversation.start();
  const guestId = conversation.getState().access?.currentUser.id ?? '';
  const inputs = () => ({
    readOnly: false,
    conversation,
    members: conversation.getState().access?.members ?? [],
    onShowLatest() {},
  });
  const composer = createGuestRoomComposer(roomId, guestId, inputs, async () => {});
  composer.start();
  return {
    composer,
    conversation,
    close(): void {
      composer.stop();
      conversation.stop();
    },
  };
}
