import type { TFunction } from 'i18next';
import {
  cleanPreviewDisplayText,
  formatSessionPreviewForDisplay,
} from '@/model/message/messagePreview';
import type { RoomMessage, RoomMessagePage, RoomSequence } from '@/model/room/room';
import { compareRoomSequence } from '@/model/room/roomSequence';

type MaybeMessage = RoomMessage | null | undefined;

/**
 * Whether the list of rooms can show this message as a preview: it has contents and is no notice.
 */
export function isRoomPreviewMessage(message: MaybeMessage): boolean {
  if (!message || message.kind === 'system' || message.source === 'system') return false;
  return !message.deletedAt && (!!message.text.trim() || message.attachments.length > 0);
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

function describeAttachments({ attachments }: RoomMessage, t: TFunction): string {
  const has = (kind: string) => attachments.some(({ mediaKind }) => mediaKind === kind);
  if (has('image')) return t('spaces_latest_message_image');
  return t(has('audio') ? 'spaces_latest_message_audio' : 'spaces_latest_message_file');
}

/** Formats a text as in the lists of sessions: without markdown, and with "[Image]" as a plain word. */
export const formatAsSessionPreview = (text: string, t: TFunction): string =>
  formatSessionPreviewForDisplay(text, {
    image: t('session_preview_image'),
    images: (count) => t('session_preview_images', { count }),
    file: t('session_preview_file'),
    files: (count) => t('session_preview_files', { count }),
  });

/** An empty line that keeps its height. */
const BLANK = '\u00a0';

/**
 * Author and text in one line, without markdown. While the message is still searched for
 * (undefined), the line is blank.
 */
export function formatRoomPreview(
  message: MaybeMessage,
  t: TFunction,
  tidy: (body: string, t: TFunction) => string = cleanPreviewDisplayText,
): string {
  if (message === undefined) return BLANK;
  if (!message || !isRoomPreviewMessage(message)) return t('spaces_latest_message_empty');
  const body = message.text.trim() || describeAttachments(message, t);
  const sender = message.author.displayName;
  return t('spaces_latest_message_preview', { sender, message: tidy(body, t) || body });
}
