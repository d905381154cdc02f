import type { RoomMessage, RoomMessagePage, RoomSequence } from './room';
import { compareRoomSequence } from './roomSequence';
import { isAgentSilentNotice } from './roomSystemMessage';

type MaybeMessage = RoomMessage | null | undefined;

/**
 * Whether the list of rooms can show this message as a preview: it has contents, and is no notice of the service.
 * Only the notice that an agent won't answer can be a preview.
 */
export function isRoomPreviewMessage(message: MaybeMessage): boolean {
  if (!message || message.deletedAt) return false;
  if (message.kind === 'system' || message.source === 'system') return isAgentSilentNotice(message);
  return !!message.text.trim() || message.attachments.length > 0;
}

/** Finds the newest message that can be a preview, by loading older pages. */
export async function resolveRoomMessagePreview(
  latest: MaybeMessage,
  loadPage: (before: RoomSequence) => Promise<RoomMessagePage>,
): Promise<RoomMessage | null> {
  if (!latest || isRoomPreviewMessage(latest)) return latest ?? null;
  for (let cursor = latest.sequence; ; ) {
    const { messages, hasMore } = await loadPage(cursor);
    const newestFirst = messages
      .filter(({ sequence }) => compareRoomSequence(sequence, cursor) < 0)
      .sort((a, b) => compareRoomSequence(b.sequence, a.sequence));
    const found = newestFirst.find(isRoomPreviewMessage);
    const oldest = newestFirst.at(-1);
    if (found || !hasMore || !oldest) return found ?? null;
    cursor = oldest.sequence;
  }
}
