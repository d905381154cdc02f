import type { RoomMember } from '@/model/room/room';
import { lastingModels } from '@/model/screen/lastingModels';
import { createVoiceDraft, type VoiceDraftPorts } from '@/voice/dictation/voiceDraft';
import { roomSendPorts, type ComposerConversation } from './roomSendPorts';
import { openRoomWriting } from './openRoomWriting';
import { ROOM_MESSAGE_MAX_LENGTH } from './roomComposerContents';
import { createRoomComposer, type RoomComposerModel } from './roomComposerModel';

/** The inputs that a conversation gives its composer. */
export interface RoomComposerInputs {
  members: readonly RoomMember[];
  offline: boolean;
  conversation: ComposerConversation;
  /** Called when the person starts writing, has dictated or sent: show the newest message. */
  onShowLatest(options: { animated: boolean }): void;
}

interface FieldInputs extends RoomComposerInputs {
  /** From `useInputMethod`. */
  whenWritten(): Promise<void>;
}

interface Ports {
  /** Asks whether the room's agents may read the person's messages. */
  askConsent(): Promise<boolean>;
  dictation: VoiceDraftPorts;
}

const openComposer = lastingModels<RoomComposerModel, FieldInputs>();

/**
 * Opens the composer's model for an account in a room. If the composer closes during a dictation,
 * the model goes on until the words have arrived.
 */
export const openRoomComposer = (
  accountId: string,
  roomId: string,
  { askConsent, dictation }: Ports,
  inputs: () => FieldInputs,
): RoomComposerModel =>
  openComposer(
    JSON.stringify([accountId, roomId]),
    (latest) => {
      const showLatest = () => latest().onShowLatest({ animated: true });
      return createRoomComposer({
        ...roomSendPorts(
          () => latest().conversation,
          () => accountId,
        ),
        openWriting: () => openRoomWriting(accountId, roomId),
        situation: latest,
        askConsent,
        maxLength: ROOM_MESSAGE_MAX_LENGTH,
        createDictation: (target) =>
          createVoiceDraft({ sessionId: roomId, sessionDraftEnabled: false }, target, dictation),
        whenWritten: () => latest().whenWritten(),
        onSent: showLatest,
        onDictated: showLatest,
      });
    },
    inputs,
  );
