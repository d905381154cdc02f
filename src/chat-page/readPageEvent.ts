/*
 * Turns the text that the conversation page sends into a typed event, or into null. A table gives
 * the required fields of each event type, and the reader checks the parsed value against it.
 * Optional fields are not looked at, and the parsed object is handed on as it came.
 */
import type { ChatWebViewEvent } from '@/chat-page/channel';

type FieldKind = 'string' | 'number' | 'object';

/** The fields that each event must have. */
const REQUIRED: Record<ChatWebViewEvent['type'], Record<string, FieldKind>> = {
  ready: {},
  messagesPresented: { presentationToken: 'string' },
  linkPress: { url: 'string' },
  resourcePress: { path: 'string' },
  imageLongPress: { path: 'string' },
  resend: { messageId: 'string' },
  editQueued: { queueMessageId: 'string' },
  deleteQueued: { queueMessageId: 'string' },
  copyCode: { code: 'string' },
  copyMessage: { text: 'string' },
  toolDetailRequest: { messageId: 'string', toolIndex: 'number', name: 'string' },
  attachmentPreviewRequest: {
    messageId: 'string',
    path: 'string',
    name: 'string',
    mimeType: 'string',
  },
  scrollState: { distanceFromBottom: 'number', distanceFromTop: 'number', scrollTop: 'number' },
  selection: { text: 'string' },
  keyPress: { press: 'object' },
  buttonPress: {},
  perfSnapshot: { metrics: 'object' },
  longScreenshot: { requestId: 'string', dataUrl: 'string', width: 'number', height: 'number' },
  longScreenshotError: { requestId: 'string' },
};

/** Returns null if the text is not a valid event of the conversation page. */
export function readPageEvent(text: string): ChatWebViewEvent | null {
  // Besides malformed JSON, this catches the TypeError for a text such as "null", where there is
  // no type to read.
  try {
    const event = JSON.parse(text);
    if (!Object.hasOwn(REQUIRED, event.type)) return null;
    // A type without required fields, such as "ready", passes with its type alone. Null is
    // excluded by hand because its typeof is "object".
    const whole = Object.entries(REQUIRED[event.type as ChatWebViewEvent['type']]).every(
      ([field, kind]) => event[field] !== null && typeof event[field] === kind,
    );
    return whole ? event : null;
  } catch {
    return null;
  }
}
