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
 * Without a readable list of waiting messages there is no queue. An empty list would mean that none
 * waits.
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
