import { askAiDataConsent } from '@/consent/askAiDataConsent';
import type { RoomMember } from '@/model/room/room';
import { pickDocuments, pickMedia } from '@/platform/pickers';
import {
  buildNativeRoomPickedMedia,
  buildRoomPickedDocument,
} from '@/rooms/attachments/roomAttachmentSource';
import { deviceDictationPorts } from '@/voice/dictation/deviceDictationPorts';
import { createVoiceDraft } from '@/voice/dictation/voiceDraft';
import { carrierOf, type RoomSender } from './carrierOf';
import { openRoomWriting } from './openRoomWriting';
import { ROOM_MESSAGE_MAX_LENGTH } from './roomComposerContents';
import { createRoomComposer } from './roomComposerModel';

/** What the conversation around a composer gives it. */
export interface RoomComposerInputs {
  members: readonly RoomMember[];
  offline: boolean;
  conversation: RoomSender;
  /** The person has turned to writing, has dictated or has sent: the newest message is wanted. */
  onShowLatest(options: { animated: boolean }): void;
}

/** `whenWritten` comes from `useInputMethod`. */
export function createAccountRoomComposer(
  accountId: string,
  roomId: string,
  inputs: () => RoomComposerInputs,
  whenWritten: () => Promise<void>,
) {
  const showLatest = () => inputs().onShowLatest({ animated: true });
  return createRoomComposer({
    ...carrierOf(
      () => inputs().conversation,
      () => accountId,
    ),
    openWriting: () => openRoomWriting(accountId, roomId),
    situation: inputs,
    askConsent: () => askAiDataConsent('room'),
    maxLength: ROOM_MESSAGE_MAX_LENGTH,
    createDictation: (target) =>
      createVoiceDraft(
        { sessionId: roomId, sessionDraftEnabled: false },
        target,
        deviceDictationPorts,
      ),
    whenWritten,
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
