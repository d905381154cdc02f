import { splitText } from '@/model/text/cutText';
import { containsMentionToken } from './mentions';
import {
  type EnteredRoomMessage,
  ROOM_MESSAGE_MAX_ATTACHMENTS,
  type RoomComposerContents,
} from './roomComposerContents';

/** Several messages, joined into the contents of one field. */
export const joined = (parts: readonly RoomComposerContents[]): RoomComposerContents => ({
  text: parts.flatMap(({ text }) => text || []).join('\n'),
  attachments: parts.flatMap(({ attachments }) => attachments),
  mentions: parts
    .flatMap(({ mentions }) => mentions)
    .filter(({ id }, index, all) => all.findIndex((one) => one.id === id) === index),
});

/**
 * Messages that could not be sent return to the field, one below the other. This function finds
 * those that the person has left unchanged: all before the first change.
 */
function unchangedMessages(
  field: RoomComposerContents,
  returned: readonly EnteredRoomMessage[],
): readonly EnteredRoomMessage[] {
  const isInField = ({ id }: { id: string }) => field.attachments.some((card) => card.id === id);
  const changed = returned.findIndex(({ trace, attachments }, index) => {
    const { text } = joined(returned.slice(0, index + 1));
    const isUnchanged = !text || `${field.text}\n`.startsWith(`${text}\n`);
    return !isUnchanged || (trace && !attachments.every(isInField));
  });
  return changed < 0 ? returned : returned.slice(0, changed);
}

/**
 * Splits the contents of the field into messages. Returned messages that were not changed keep
 * their text and id. Everything from the first change on becomes one message. Files whose upload
 * failed are left out.
 */
export function messagesIn(
  field: RoomComposerContents,
  returned: readonly EnteredRoomMessage[],
  createId: () => string,
): EnteredRoomMessage[] {
  const unchanged = unchangedMessages(field, returned);
  const isOf = (message: RoomComposerContents) => (one: { id: string }) =>
    [...message.attachments, ...message.mentions].some(({ id }) => id === one.id);
  const isOfNone = (one: { id: string }) => !unchanged.some((message) => isOf(message)(one));

  const files = field.attachments.filter(({ status }) => status !== 'failed');
  const { text: unchangedText } = joined(unchanged);
  const text = unchangedText ? field.text.slice(unchangedText.length + 1) : field.text;
  const changed = returned.slice(unchanged.length).find((message) => message.trace);
  const rest: EnteredRoomMessage = {
    clientMessageId: changed?.clientMessageId ?? createId(),
    text,
    ...(changed && { trace: changed.trace }),
    attachments: files.filter(isOfNone),
    mentions: field.mentions.filter(
      (mention) =>
        isOfNone(mention) || (mention.alias !== null && containsMentionToken(text, mention.alias)),
    ),
  };
  const messages = unchanged.map((message) => ({
    ...message,
    attachments: files.filter(isOf(message)),
    mentions: field.mentions.filter(isOf(message)),
  }));
  return [...messages, rest].filter(
    ({ text, attachments }) => text.trim() || attachments.length > 0,
  );
}

/**
 * Splits a message that is too long. A message can get too long when a change joins several
 * returned messages.
 */
export function withinLimits(
  message: EnteredRoomMessage,
  maxLength: number,
  createId: () => string,
): EnteredRoomMessage[] {
  const texts = splitText(message.text, maxLength).filter((text) => text.trim());
  const strips = Math.ceil(message.attachments.length / ROOM_MESSAGE_MAX_ATTACHMENTS);
  const count = Math.max(texts.length, strips);
  if (count < 2) return [message];
  return Array.from({ length: count }, (_, index) => {
    const text = texts[index] ?? '';
    const firstFile = index * ROOM_MESSAGE_MAX_ATTACHMENTS;
    return {
      ...(index === 0 ? message : { clientMessageId: createId() }),
      text,
      attachments: message.attachments.slice(firstFile, firstFile + ROOM_MESSAGE_MAX_ATTACHMENTS),
      mentions: message.mentions.filter(({ alias }) =>
        alias === null ? index === 0 : containsMentionToken(text, alias),
      ),
    };
  });
}
