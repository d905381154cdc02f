import {
  type ChatWebViewCommand,
  type ChatWebViewMessage,
  placeOfToolCall,
} from '@/chat-page/channel';
import { getPathBasename } from '@/model/message/localResource';

export type MessageChange = Exclude<
  Extract<ChatWebViewCommand, { msgId: string }>,
  { type: 'streamToken' | 'updateContent' | 'streamEnd' }
>;

/** Changes a message in place. Returns false if there was nothing to change. */
export function changeMessage(message: ChatWebViewMessage, change: MessageChange): boolean {
  switch (change.type) {
    case 'updateTimestamp':
      if (!Number.isFinite(change.ts) || change.ts === message.ts) return false;
      message.ts = change.ts;
      return true;
    case 'updateStatus':
      message.status = change.status ?? undefined;
      message.ephemeralFailure = change.ephemeralFailure;
      return true;
    case 'updateThinking':
      message.thinking = change.thinking;
      return true;
    case 'updateToolCall':
      message.toolCalls = change.toolCalls;
      return true;
    case 'updateToolDetail': {
      const { toolIndex = 0, command, argsSummary, detailMessage } = change;
      const call = message.toolCalls?.[placeOfToolCall(message.toolCalls, toolIndex)];
      if (!call) return false;
      Object.assign(call, {
        toolIndex,
        command,
        argsSummary,
        detailMessage,
        name: change.name || call.name,
        status: change.status || call.status,
        ...(change.result != null && {
          result: change.result,
          resultLeftOut: change.resultLeftOut,
        }),
        resultOmitted: change.resultOmitted ?? call.resultOmitted,
        detailStatus: change.detailStatus ?? 'loaded',
      });
      return true;
    }
    case 'updateAttachments':
      message.attachments = change.attachments;
      return true;
    case 'updateAttachmentPreview': {
      const { path, previewUrl: previewData, previewSize } = change;
      if (!path || !previewData) return false;
      message.attachments ??= [];
      const attachment = message.attachments.find((file) => file.path === path);
      if (attachment) Object.assign(attachment, { previewData, previewSize });
      else {
        // An image that only the text refers to.
        const name = change.name || getPathBasename(path) || 'image';
        const mimeType = change.mimeType || 'image/png';
        const image = { path, name, mimeType, kind: 'image' as const };
        message.attachments.push({ ...image, previewData, previewSize });
      }
      return true;
    }
  }
}
