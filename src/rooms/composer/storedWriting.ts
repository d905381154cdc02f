import { deepEqual } from '@/model/value/deepEqual';
import type { EnteredRoomDraft, RoomDraft } from '@/storage/documents/roomDrafts';
import { joined } from './enteredMessages';
import {
  contentsOfDraft,
  type EnteredRoomMessage,
  type RoomComposerContents,
  toDraft,
} from './roomComposerContents';

interface Written extends RoomComposerContents {
  entered: readonly EnteredRoomMessage[];
  returned: readonly EnteredRoomMessage[];
}

function storedMessage(message: EnteredRoomMessage): EnteredRoomDraft {
  const { clientMessageId, trace } = message;
  return { ...toDraft(message), clientMessageId, ...(trace && { trace }) };
}

/**
 * The draft as stored. Its text begins with the unsent messages, because they are in the field
 * after a restart. `entered` has these messages again, with their ids.
 */
export function toStored({ entered, returned, ...field }: Written): RoomDraft {
  const messages = [...entered, ...returned].map(storedMessage);
  return {
    ...toDraft(joined([...entered, field])),
    ...(messages.length > 0 && { entered: messages }),
  };
}

export function fromStored(stored: RoomDraft, createId: () => string): Omit<Written, 'entered'> {
  const field = contentsOfDraft(stored, createId);
  const returned = (stored.entered ?? []).map((message) => ({
    ...message,
    attachments: field.attachments.filter((_, index) =>
      message.attachments.some((file) => deepEqual(file, stored.attachments[index])),
    ),
    mentions: message.mentions ?? [],
  }));
  return { ...field, returned };
}
