import { expect, test, vi } from 'vitest';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { signInAs } from '@/projects/testing/accountFixtures';
import { getChatDraft, saveChatDraft } from '@/storage/documents/chatDrafts';
import { getChatOutboundMessages, saveChatOutboundMessage } from '@/storage/documents/chatOutbound';
import { deleteDesktopSession } from './deleteSession';

test('deleting a session also deletes its draft and unsent messages, unless the host refuses', async () => {
  signInAs('me');
  saveChatDraft('me', 's', { text: 'half a', attachments: [] });
  const message = { id: 'm', role: 'user', content: 'waits', ts: 1, status: 'sending' } as const;
  saveChatOutboundMessage('me', 's', message);
  const written = () => [getChatDraft('me', 's')?.text, getChatOutboundMessages('me', 's').length];

  const answer = vi.spyOn(desktopAccountActions, 'deleteSession');
  answer.mockRejectedValueOnce(new Error('refused')).mockResolvedValueOnce(undefined as never);
  await expect(deleteDesktopSession('s')).rejects.toThrow('refused');
  expect(written()).toEqual(['half a', 1]);
  await deleteDesktopSession('s');
  expect(written()).toEqual([undefined, 0]);
});
