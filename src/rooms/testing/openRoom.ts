import { createRoomClientMessageId } from '@/model/room/roomSequence';
import { ROOM_MESSAGE_MAX_LENGTH } from '@/rooms/composer/roomComposerContents';
import { createRoomComposer } from '@/rooms/composer/roomComposerModel';
import { roomDraftStore } from '@/rooms/composer/roomDraftStore';
import { accountRoomPorts } from '@/rooms/conversation/accountRoomPorts';
import { createRoomConversation } from '@/rooms/conversation/roomConversation';
import { accountDictationPorts } from '@/voice/dictation/accountDictationPorts';
import { scriptedMicrophone } from '@/voice/dictation/scriptedMicrophone';
import { createVoiceDraft } from '@/voice/dictation/voiceDraft';

/** The room as its screen holds it, in front, with a person who agrees to everything. */
export function openRoom(accountId: string, roomId: string) {
  const conversation = createRoomConversation({
    ...accountRoomPorts(accountId, roomId),
    onNewMessages() {},
  });
  const composer = createRoomComposer({
    situation: () => ({ members: conversation.getState().members, offline: false }),
    send: conversation.sendMessage,
    upload: () => Promise.reject(new Error('No files are attached here')),
    askConsent: async () => true,
    createId: createRoomClientMessageId,
    maxLength: ROOM_MESSAGE_MAX_LENGTH,
    drafts: roomDraftStore(accountId, roomId),
    createDictation: (target) =>
      createVoiceDraft({ sessionId: roomId, sessionDraftEnabled: false }, target, {
        ...accountDictationPorts,
        ...scriptedMicrophone().ports,
      }),
  });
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
