// When somebody mentions an agent in another chat app, the agent gets that conversation as a text. Each app
// describes its messages differently, so most fields here can have any type. This app makes no such texts, and calls
// nothing in this file.

export interface ExternalAttachment {
  name?: unknown;
  path?: unknown;
  url?: unknown;
  localPath?: unknown;
  thumbnailPath?: unknown;
  providerError?: unknown;
  availability?: unknown;
}

interface ExternalMessage {
  senderName?: unknown;
  senderId?: unknown;
  text?: unknown;
  /** The time as a text for people. */
  timestampLabel?: unknown;
  /** Whether the agent was mentioned in this message. */
  isTrigger?: boolean;
  attachments?: ExternalAttachment[];
}

export interface ExternalConversation {
  conversationName?: unknown;
  /** Whether the text begins with a line that says why the agent gets these messages. */
  includeContextLabel?: boolean;
  messages?: ExternalMessage[];
}

export function formatExternalAttachmentReference(
  attachment: ExternalAttachment,
  index = 0,
): string {
  const { path, url, localPath, thumbnailPath } = attachment;
  const target = [path, url, localPath, thumbnailPath].map(clean).find(Boolean);
  const name =
    clean(attachment.name) ||
    clean(target?.split('/').filter(Boolean).pop()) ||
    `attachment-${index + 1}`;
  if (target) return `[${name.replace(/[[\]\\]/g, '\\$&')}](<${target}>)`;
  const reason = clean(attachment.providerError) || clean(attachment.availability);
  return reason ? `${name} (${reason})` : name;
}

export function formatExternalMessageLine(message: ExternalMessage): string {
  const head = [clean(message.timestampLabel), `${senderOf(message)}:`, clean(message.text)];
  return (message.isTrigger ? '=> ' : '') + head.filter(Boolean).join(' ');
}

export function formatExternalConversationMessage(message: ExternalMessage): {
  text: string;
  attachmentLines: string[];
} {
  const attachmentLines = (message.attachments ?? []).map(
    (attachment, index) =>
      `${senderOf(message)}: ${formatExternalAttachmentReference(attachment, index)}`,
  );
  return {
    text: [formatExternalMessageLine(message), ...attachmentLines].join('\n'),
    attachmentLines,
  };
}

/** The conversation as one text, for the agent that was mentioned in it. */
export function formatExternalConversationText(conversation: ExternalConversation): string {
  return [
    ...(conversation.includeContextLabel ? ['外部消息上下文（@触发）'] : []),
    `外部对话: ${clean(conversation.conversationName) || '未命名对话'}`,
    ...(conversation.messages ?? []).map(
      (message) => formatExternalConversationMessage(message).text,
    ),
  ].join('\n');
}

function senderOf(message: ExternalMessage): string {
  return clean(message.senderName) || clean(message.senderId) || '对方';
}

function clean(value: unknown): string {
  return typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '';
}
