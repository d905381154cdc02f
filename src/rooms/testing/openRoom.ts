import { carrierOf } from '@/rooms/composer/carrierOf';
import { openRoomWriting } from '@/rooms/composer/openRoomWriting';
import { ROOM_MESSAGE_MAX_LENGTH } from '@/rooms/composer/roomComposerContents';
import { createRoomComposer } from '@/rooms/composer/roomComposerModel';
import { accountRoomPorts } from '@/rooms/conversation/accountRoomPorts';
import { createRoomConversation } from '@/rooms/conversation/roomConversation';
import type { RoomConversation } from '@/rooms/conversation/roomConversationState';
import { accountDictationPorts } from '@/voice/dictation/accountDictationPorts';
import { scriptedMicrophone } from '@/voice/dictation/testing/scriptedMicrophone';
import { createVoiceDraft } from '@/voice/dictation/voiceDraft';

/** The composer of an account's conversation, with a person who agrees to everything. */
export function composerOf(accountId: string, roomId: string, conversation: RoomConversation) {
  const microphone = scriptedMicrophone();
  const composer = createRoomComposer({
    ...carrierOf(
      () => conversation,
      () => accountId,
    ),
    openWriting: () => openRoomWriting(accountId, roomId),
    situation: () => ({ members: conversation.getState().members, offline: false }),
    askConsent: async () => true,
    maxLength: ROOM_MESSAGE_MAX_LENGTH,
    createDictation: (target) =>
      createVoiceDraft({ sessionId: roomId, sessionDraftEnabled: false }, target, {
        ...accountDictationPorts,
        ...microphone.ports,
      }),
    whenWritten: async () => {},
    onSent() {},
  });
  return { ...composer, microphone };
}

/** The room as its screen holds it, in front. */
export function openRoom(accountId: string, roomId: string) {
  const conversation = createRoomConversation({
    ...accountRoomPorts(accountId, roomId),
  });
  const composer = composerOf(accountId, roomId, conversation);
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
