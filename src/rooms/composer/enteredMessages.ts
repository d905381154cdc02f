import { containsMentionToken } from './mentions';
import type { EnteredRoomMessage, RoomComposerContents } from './roomComposerContents';

/** Several things that were written, as they stand in one field. */
export const joined = (parts: readonly RoomComposerContents[]): RoomComposerContents => ({
  text: parts.flatMap(({ text }) => text || []).join('\n'),
  attachments: parts.flatMap(({ attachments }) => attachments),
  mentions: parts
    .flatMap(({ mentions }) => mentions)
    .filter(({ id }, index, all) => all.findIndex((one) => one.id === id) === index),
});

/** What was written below the lines that came back; null once those were changed. */
function belowReturned(
  field: RoomComposerContents,
  returned: readonly EnteredRoomMessage[],
): string | null {
  const holds = (id: string) => field.attachments.some((card) => card.id === id);
  const lacksFile = returned.some(
    ({ trace, attachments }) => trace && !attachments.every(({ id }) => holds(id)),
  );
  const { text } = joined(returned);
  if (returned.length === 0 || lacksFile) return null;
  if (field.text === text) return '';
  return field.text.startsWith(`${text}\n`) ? field.text.slice(text.length + 1) : null;
}

/**
 * What stands in the field, as the messages that leave it. Lines that came back go again as they were
 * entered, and what was written below them is a message of its own. Once they were changed, all of it
 * is one. A file that could not be uploaded goes with none.
 */
export function messagesIn(
  field: RoomComposerContents,
  returned: readonly EnteredRoomMessage[],
  createId: () => string,
): EnteredRoomMessage[] {
  const files = field.attachments.filter(({ status }) => status !== 'failed');
  const below = belowReturned(field, returned);
  if (below === null) {
    const trace = returned.find((message) => message.trace)?.trace;
    return [{ ...field, attachments: files, clientMessageId: createId(), ...(trace && { trace }) }];
  }
  const isOf = (message: RoomComposerContents) => (one: { id: string }) =>
    [...message.attachments, ...message.mentions].some(({ id }) => id === one.id);
  const again = returned.map((message) => ({
    ...message,
    attachments: files.filter(isOf(message)),
    mentions: field.mentions.filter(isOf(message)),
  }));
  const rest: EnteredRoomMessage = {
    clientMessageId: createId(),
    text: below,
    attachments: files.filter((file) => !returned.some((message) => isOf(message)(file))),
    mentions: field.mentions.filter(
      (mention) =>
        (mention.alias !== null && containsMentionToken(below, mention.alias)) ||
        !returned.some((message) => isOf(message)(mention)),
    ),
  };
  return [...again, rest].filter(({ text, attachments }) => text.trim() || attachments.length > 0);
}
