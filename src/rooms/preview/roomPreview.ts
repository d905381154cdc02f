import type { TFunction } from 'i18next';
import { formatSessionPreviewForDisplay } from '@/model/message/messagePreview';
import { isRoomPreviewMessage } from '@/model/room/previewMessage';
import type { RoomMessage } from '@/model/room/room';
import { formatRoomSystemMessage } from '@/model/room/roomSystemMessage';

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

const inOneLine = (text: string): string => text.replace(/\s+/g, ' ');

/**
 * The author's name and the message. A room shows messages as plain text, so markdown stays as it was typed. While the
 * message is still searched for (undefined), the line is blank.
 */
export function formatRoomPreview(
  message: RoomMessage | null | undefined,
  t: TFunction,
  tidy: (body: string, t: TFunction) => string = inOneLine,
): string {
  if (message === undefined) return BLANK;
  if (!message || !isRoomPreviewMessage(message)) return t('spaces_latest_message_empty');
  if (message.kind === 'system') return formatRoomSystemMessage(message, t);
  const body = message.text.trim() || describeAttachments(message, t);
  const sender = message.author.displayName;
  return t('spaces_latest_message_preview', { sender, message: tidy(body, t) || body });
}
