import type { Database } from '@/platform/database/types';
import { createAgentStore } from '@/storage/rooms/agentStore';
import { createRoomMemberStore } from '@/storage/rooms/roomMemberStore';
import { createRoomMessageStore } from '@/storage/rooms/roomMessageStore';
import { createRoomSummaryStore } from '@/storage/rooms/roomSummaryStore';

/** The phone's replica of each account's rooms and agents. */
export const createRoomAgentStore = (opener: () => Promise<Database>) => ({
  ...createRoomSummaryStore(opener),
  ...createRoomMessageStore(opener),
  ...createRoomMemberStore(opener),
  ...createAgentStore(opener),
});
