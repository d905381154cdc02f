/*
 * Checks the text made from messages with missing or unusual fields, and the fallback names of
 * attachments.
 */
import { expect, it } from 'vitest';
import {
  formatExternalAttachmentReference,
  formatExternalConversationText,
} from '@/model/session/externalConversation';

it('turns a conversation into a text for the agent', () => {
  const text = formatExternalConversationText({
    includeContextLabel: true,
    messages: [
      { text: ' hi \n there ', timestampLabel: 7 },
      {
        senderName: 'Li',
        isTrigger: true,
        timestampLabel: '10:02',
        attachments: [
          { url: 'https://x.example/a[1].png' },
          { name: 'b.pdf', availability: 'gone' },
        ],
      },
    ],
  });
  // The label 7 is dropped because only strings count. Without a sender, "对方" stands in. The first
  // attachment takes its name from the end of its URL, with the brackets escaped for the link.
  expect(text.split('\n')).toEqual([
    '外部消息上下文（@触发）',
    '外部对话: 未命名对话',
    '对方: hi there',
    '=> 10:02 Li:',
    'Li: [a\\[1\\].png](<https://x.example/a[1].png>)',
    'Li: b.pdf (gone)',
  ]);
});

it('numbers an attachment that has no name', () => {
  // The index counts from 0, so 2 gives "attachment-3".
  expect(formatExternalAttachmentReference({ providerError: 'too large' }, 2)).toBe(
    'attachment-3 (too large)',
  );
});
