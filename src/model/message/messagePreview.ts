import type { Attachment } from '@/model/message/attachment';
import {
  APPROVAL_PREVIEW_TEXT,
  extractPayloadText,
  isApprovalPendingPayload,
  isSystemControlPayload,
  isToolPayload,
  type MessageEnvelope,
  parseUserMessagePayload,
  sanitizeSessionPreview,
} from '@/model/message/messagePayload';
import { WORKER_EVENTS } from '@/model/message/workerEvents';
import { joinFacts } from '@/model/text/joinFacts';

/** Length of list previews in UTF-16 code units, before the "…". */
export const SESSION_PREVIEW_MAX_LEN = 100;

/** The texts with which a list describes a message that has only attachments. */
export interface AttachmentPreviewLabels {
  image: string;
  images: (count: number) => string;
  file: string;
  files: (count: number) => string;
}

const DEFAULT_LABELS: AttachmentPreviewLabels = {
  image: 'Image',
  images: (count) => `${count} Images`,
  file: 'File',
  files: (count) => `${count} Files`,
};

interface AttachmentCounts {
  images: number;
  files: number;
}

function describeAttachments({ images, files }: AttachmentCounts, labels = DEFAULT_LABELS): string {
  return joinFacts(
    images > 1 ? labels.images(images) : images === 1 && labels.image,
    files > 1 ? labels.files(files) : files === 1 && labels.file,
  );
}

/** Reads the numbers of images and files from a stored preview such as "[2 Images · File]". */
function parseAttachmentPreview(text: string): AttachmentCounts | null {
  const match = /^\[(?:((?:\d+ )?Images?)(?: · ((?:\d+ )?Files?))?|((?:\d+ )?Files?))\]$/.exec(
    text,
  );
  if (!match) return null;
  const count = (part: string | undefined) => (part ? Number.parseInt(part, 10) || 1 : 0);
  return { images: count(match[1]), files: count(match[2] ?? match[3]) };
}

// The label of a link may contain brackets that are escaped with a backslash.
const LABEL = String.raw`(?:\\.|[^\]\\])`;
const IMAGE_LINE = new RegExp(String.raw`^\s*!\[${LABEL}*\]\((?:<[^>]*>|[^)\s]+)\)\s*$`);
const FILE_LINE = new RegExp(String.raw`^\s*\[${LABEL}+\]\(<(?:/|~/|[a-z]:[\\/])[^>]*>\)\s*$`, 'i');

/**
 * The preview of a message in a list: its text without the lines that only link to a file. If no text is
 * left, the preview counts the `attachments`, for example "[2 Images]". Without `attachments`, it counts the
 * links.
 */
export function buildSessionMessagePreview(
  content: string,
  attachments?: readonly Attachment[] | null,
  { maxLength = SESSION_PREVIEW_MAX_LEN }: { maxLength?: number } = {},
): string {
  const given = attachments ?? [];
  const lines = content.split('\n');
  const isReference = (line: string) => IMAGE_LINE.test(line) || FILE_LINE.test(line);
  const text = lines
    .filter((line) => !isReference(line))
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim();
  if (text) return sanitizeSessionPreview(text, maxLength) ?? '';

  const images = given.length
    ? given.filter((attachment) => attachment.kind === 'image').length
    : lines.filter((line) => IMAGE_LINE.test(line)).length;
  const files = given.length
    ? given.length - images
    : lines.filter((line) => FILE_LINE.test(line)).length;
  const description = describeAttachments({ images, files });
  return description && `[${description}]`;
}

/**
 * The preview of any payload in a list. Empty if the payload has no text that people can read. The app makes no
 * previews from payloads: a session's record comes with its preview, and the app makes only that of a message that it
 * sends (`buildSessionPreview` in `chat/sending/chatSendRules.ts`).
 */
export function extractPreviewText(payload: string | null | undefined): string {
  if (!payload) return '';
  if (isApprovalPendingPayload(payload)) return APPROVAL_PREVIEW_TEXT;
  if (isToolPayload(payload) || isSystemControlPayload(payload)) return '';
  const user = parseUserMessagePayload(payload);
  return user
    ? buildSessionMessagePreview(user.content, user.attachments)
    : buildSessionMessagePreview(extractPayloadText(payload));
}

export function extractLatestReadablePreview(envelopes: readonly MessageEnvelope[]): string {
  for (const envelope of [...envelopes].sort((a, b) => b.ts - a.ts)) {
    const preview = extractPreviewText(envelope.payload);
    if (preview) return preview;
  }
  return '';
}

export function trimPreviewText(text: string | null | undefined): string {
  return sanitizeSessionPreview(text, SESSION_PREVIEW_MAX_LEN) ?? '';
}

export function isToolCallPayload(payload: string | null | undefined): boolean {
  return isToolPayload(payload);
}

function stripLinePrefixes(text: string): string {
  return text.replace(/^[ \t]{0,3}(?:#{1,6}\s+|>[ \t]*|[-+*]\s+)/gm, '');
}

/**
 * Only the beginning of a message is searched, because the regular expressions below would be too slow for
 * a long one.
 */
const PREVIEW_SOURCE_LENGTH = 1000;

const TARGET = String.raw`(?:[^()\n]|\([^()\n]*\))*`;
const LINK = new RegExp(String.raw`!?\[(${LABEL}*)\]\((?:<[^>\n]*>|${TARGET})\)`, 'g');
/** A link at the end of a line that was cut off before its closing bracket. */
const OPEN_LINK = new RegExp(
  String.raw`!?\[(${LABEL}*)\]\((?:<[^>\n]*|${TARGET}(?:\([^()\n]*)?)$`,
  'gm',
);

function toLabel(_link: string, label: string): string {
  return label.replace(/\\([[\]\\])/g, '$1');
}

/** Removes the markdown syntax from a preview, even from a link that was cut off in the middle. */
export function cleanPreviewDisplayText(text: string): string {
  const start = text.slice(0, PREVIEW_SOURCE_LENGTH);
  return stripLinePrefixes(start.replace(LINK, toLabel).replace(OPEN_LINK, toLabel))
    .replace(/\*\*(.+?)\*\*/g, '$1')
    .replace(/__(.+?)__/g, '$1')
    .replace(/~~(.+?)~~/g, '$1')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/(^|\s)\*([^*\n]+)\*(?=\s|$|[.,!?，。！？])/g, '$1$2')
    .replace(/\s+/g, ' ')
    .trim();
}

/** A manager's report about a worker, in one line. It may be cut off anywhere. */
const WORKER_REPORT = new RegExp(
  String.raw`^\[(?:${[...WORKER_EVENTS.keys()].join('|')}) · (${LABEL}+)(?:\](?:\([^)\s]*\)?)?)?\s*(.*)$`,
);

/** Shows a report as its card does: the title of the worker's task, and the text. */
const withoutWorkerEvent = (preview: string): string =>
  preview.replace(WORKER_REPORT, (link, title, text) => joinFacts(toLabel(link, title), text));

/**
 * The text that a list shows for a stored preview. Empty if the preview is nothing that people can read.
 */
export function formatSessionPreviewForDisplay(
  text: string | null | undefined,
  labels: Partial<AttachmentPreviewLabels> = {},
): string {
  // The last step shortens the preview. Before that, removing the markdown syntax may make it short enough.
  const maxLength = Math.max(text?.length ?? 0, 1);
  if (!text || sanitizeSessionPreview(text, maxLength) === null) return '';
  const preview = buildSessionMessagePreview(stripLinePrefixes(text), null, { maxLength });
  const counts = parseAttachmentPreview(preview);
  if (counts) return describeAttachments(counts, { ...DEFAULT_LABELS, ...labels });
  return trimPreviewText(cleanPreviewDisplayText(withoutWorkerEvent(preview)));
}
