import { expect, test } from 'vitest';
import type { RoomMember } from '@/model/room/room';
import { saveChatDraft } from '@/storage/documents/chatDrafts';
import { saveChatOutboundMessage } from '@/storage/documents/chatOutbound';
import { saveRoomDraft } from '@/storage/documents/roomDrafts';
import { unsentRoomText } from './unsentRoomText';

test('a read-only room shows the unsent text for the room, and for agents that have left it', () => {
  const place = (roomId: string) => ({ roomId, agentIdentityId: 'bo', machineId: 'm' });
  const draft = (text: string) => ({ text, attachments: [] });
  const waiting = { id: 'w', role: 'user', ts: Date.now(), status: 'sending' } as const;
  saveRoomDraft('me', 'r', { ...draft('To all'), mentionMembershipIds: [] });
  saveChatDraft('me', 'a', { ...draft('Half a'), place: place('r') });
  saveChatOutboundMessage('me', 'a', { ...waiting, content: 'To Bo', place: place('r') });
  saveChatDraft('me', 'b', { ...draft('No'), place: place('r') });
  saveChatDraft('me', 'elsewhere', { ...draft('No'), place: place('other') });
  saveChatDraft('me', 'personal', draft('No'));

  const heard: string[] = [];
  const ownBinding = { status: 'active', kivoSessionId: 'b' };
  const agent = { ownerUserId: 'me', principalType: 'agent', ownBinding };
  const words = unsentRoomText('me', 'r', [agent as RoomMember]);
  words.subscribe(() => heard.push(words.getState()));
  expect(words.getState()).toBe('To all\n\nTo Bo\n\nHalf a');
  saveChatDraft('me', 'a', draft(''));
  expect(heard).toEqual(['To all\n\nTo Bo']);
});
