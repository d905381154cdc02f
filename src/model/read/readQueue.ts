import type { ChatQueueEntry, ChatQueueSnapshot } from '@/model/message/chatMessage';
import { parseAttachmentList } from '@/model/message/messagePayload';
import * as read from '@/model/read/fields';

const readEntries = read.listOf(
  read.record<ChatQueueEntry>({
    id: read.id,
    clientMessageId: read.text,
    sessionId: read.textOrEmpty,
    text: read.textOrEmpty,
    attachments: (value) => (Array.isArray(value) ? parseAttachmentList(value) : undefined),
    createdAt: read.timeOrEmpty,
    pendingState: read.text,
  }),
);

/**
 * If the list of waiting messages is unreadable, the whole queue is dropped. An empty list would wrongly
 * mean that no message is waiting.
 */
export const readQueue = read.record<ChatQueueSnapshot>({
  sessionId: read.id,
  pending: read.needed(readEntries),
  protocolVersion: read.orElse(read.count, 0),
  dataEpoch: read.orElse(read.count, 0),
  daemonInstallationId: read.textOrEmpty,
  busy: read.flag,
  visiblePending: readEntries,
  controllablePending: readEntries,
});
