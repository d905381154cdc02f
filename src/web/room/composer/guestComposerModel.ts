import { askAccountForAiDataConsent } from '@/consent/askAiDataConsent';
import type { RoomMember, RoomMessageDraft } from '@/model/room/room';
import { randomUUID } from '@/platform/crypto';
import { pickDocuments } from '@/platform/pickers';
import {
  buildRoomPickedDocument,
  type RoomAttachmentSource,
} from '@/rooms/attachments/roomAttachmentSource';
import { uploadScopedRoomAttachment } from '@/rooms/attachments/uploadScopedRoomAttachment';
import { createRoomComposer } from '@/rooms/composer/roomComposerModel';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';

export const SCOPED_ROOM_MESSAGE_MAX_LENGTH = 20_000;

/** What the page around a composer gives it. */
export interface ScopedRoomComposerInputs {
  currentUserId: string;
  members: readonly RoomMember[];
  readOnly: boolean;
  send(message: RoomMessageDraft): Promise<void>;
}

const silent = { phase: 'idle', error: '', transcript: '' } as const;
const noMeter = { meterLevel: 0, durationMillis: 0 };

/** A guest only types. */
const noDictation: VoiceDraft = {
  getState: () => silent,
  subscribe: () => () => {},
  meter: { getState: () => noMeter, subscribe: () => () => {} },
  start() {},
  stop() {},
  startRecording: async () => false,
  stopRecording: async () => null,
  cancelRecording() {},
  leave() {},
  clearError() {},
};

/** `whenWritten`: of `useInputMethod`. */
export const createScopedRoomComposer = (
  roomId: string,
  inputs: () => ScopedRoomComposerInputs,
  whenWritten: () => Promise<void>,
) =>
  createRoomComposer({
    situation: () => ({ members: inputs().members, offline: inputs().readOnly }),
    async send(message) {
      await inputs().send(message);
      await whenWritten();
    },
    upload: (source, signal) => uploadScopedRoomAttachment(roomId, source, signal),
    askConsent: () => askAccountForAiDataConsent(inputs().currentUserId, 'room'),
    createId: () => `room-web:${randomUUID()}`,
    maxLength: SCOPED_ROOM_MESSAGE_MAX_LENGTH,
    createDictation: () => noDictation,
  });

export const pickScopedRoomFiles = async (types?: string[]): Promise<RoomAttachmentSource[]> =>
  (await pickDocuments(types)).map(buildRoomPickedDocument);
