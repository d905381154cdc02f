import { askAiDataConsent } from '@/consent/askAiDataConsent';
import type { RoomMember } from '@/model/room/room';
import { createRoomClientMessageId } from '@/model/room/roomSequence';
import { pickDocuments, pickMedia } from '@/platform/pickers';
import {
  buildNativeRoomPickedMedia,
  buildRoomPickedDocument,
} from '@/rooms/attachments/roomAttachmentSource';
import { uploadRoomAttachment } from '@/rooms/attachments/uploadRoomAttachment';
import { deviceDictationPorts } from '@/voice/dictation/deviceDictationPorts';
import { createVoiceDraft } from '@/voice/dictation/voiceDraft';
import { ROOM_MESSAGE_MAX_LENGTH } from './roomComposerContents';
import { createRoomComposer, type RoomComposerPorts } from './roomComposerModel';
import { roomDraftStore } from './roomDraftStore';

/** What the conversation around a composer gives it. */
export interface RoomComposerInputs {
  members: readonly RoomMember[];
  offline: boolean;
  sendMessage: RoomComposerPorts['send'];
  /** The person has turned to writing, has dictated or has sent: the newest message is wanted. */
  onShowLatest(options: { animated: boolean }): void;
}

/** `whenWritten`: of `useInputMethod`. */
export function createAccountRoomComposer(
  accountId: string,
  roomId: string,
  inputs: () => RoomComposerInputs,
  whenWritten: () => Promise<void>,
) {
  const showLatest = () => inputs().onShowLatest({ animated: true });
  return createRoomComposer({
    situation: inputs,
    async send(message) {
      await inputs().sendMessage(message);
      await whenWritten();
    },
    upload: (source, signal) => uploadRoomAttachment(roomId, source, signal),
    askConsent: () => askAiDataConsent('room'),
    createId: createRoomClientMessageId,
    maxLength: ROOM_MESSAGE_MAX_LENGTH,
    drafts: roomDraftStore(accountId, roomId),
    createDictation: (target) =>
      createVoiceDraft(
        { sessionId: roomId, sessionDraftEnabled: false },
        target,
        deviceDictationPorts,
      ),
    onSent: showLatest,
    onDictated: showLatest,
  });
}

export const pickRoomFiles = async () => (await pickDocuments()).map(buildRoomPickedDocument);

export async function pickRoomMedia() {
  const picked = await pickMedia({ quality: 0.85 });
  const pickedAt = Date.now();
  return picked.map((item, index) => buildNativeRoomPickedMedia(item, pickedAt, index));
}
