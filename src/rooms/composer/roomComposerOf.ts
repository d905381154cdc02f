import type { RoomMember } from '@/model/room/room';
import { lastingModels } from '@/model/screen/lastingModels';
import { createVoiceDraft, type VoiceDraftPorts } from '@/voice/dictation/voiceDraft';
import { carrierOf, type RoomSender } from './carrierOf';
import { openRoomWriting } from './openRoomWriting';
import { ROOM_MESSAGE_MAX_LENGTH } from './roomComposerContents';
import { createRoomComposer, type RoomComposerModel } from './roomComposerModel';

/** What the conversation around a composer gives it. */
export interface RoomComposerInputs {
  members: readonly RoomMember[];
  offline: boolean;
  conversation: RoomSender;
  /** The person has turned to writing, has dictated or has sent: the newest message is wanted. */
  onShowLatest(options: { animated: boolean }): void;
}

interface FieldInputs extends RoomComposerInputs {
  /** From `useInputMethod`. */
  whenWritten(): Promise<void>;
}

interface Ports {
  /** Whether the room's agents may read what is sent. */
  askConsent(): Promise<boolean>;
  dictation: VoiceDraftPorts;
}

const openComposer = lastingModels<RoomComposerModel, FieldInputs>();

/**
 * What the account writes in the room. A composer that was left during a dictation goes on until the
 * words have come.
 */
export const roomComposerOf = (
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
        ...carrierOf(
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
