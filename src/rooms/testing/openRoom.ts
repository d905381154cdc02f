import { openRoomComposer } from '@/rooms/composer/openRoomComposer';
import { accountRoomPorts } from '@/rooms/conversation/accountRoomPorts';
import { createRoomConversation } from '@/rooms/conversation/roomConversation';
import type { RoomConversation } from '@/rooms/conversation/roomConversationState';
import { accountDictationPorts } from '@/voice/dictation/accountDictationPorts';
import { appMicrophone as microphone } from '@/voice/dictation/testing/scriptedMicrophone';

const agree = async () => true;

/** The composer of an account in a room. `askConsent` is the person's answer to the question about AI. */
export function composerOf(
  accountId: string,
  roomId: string,
  conversation: RoomConversation,
  askConsent = agree,
) {
  const ports = {
    askConsent,
    dictation: { ...accountDictationPorts, ...microphone.ports },
  };
  const composer = openRoomComposer(accountId, roomId, ports, () => ({
    members: conversation.getState().members,
    offline: false,
    conversation,
    onShowLatest() {},
    whenWritten: async () => {},
  }));
  return { ...composer, microphone };
}

/** Opens a room like its screen, visible and at the newest message. */
export function openRoom(accountId: string, roomId: string, askConsent = agree) {
  const conversation = createRoomConversation(accountRoomPorts(accountId, roomId));
  const composer = composerOf(accountId, roomId, conversation, askConsent);
  conversation.start?.();
  conversation.setActive(true);
  composer.start();
  return {
    conversation,
    composer,
    close(): void {
      composer.stop();
      conversation.stop?.();
    },
  };
}
