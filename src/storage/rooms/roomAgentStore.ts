import type { Database } from '@/platform/database/types';
import { createAgentStore } from '@/storage/rooms/agentStore';
import { createRoomStore } from '@/storage/rooms/roomStore';

/** The phone's replica of each account's rooms and agents. */
export const createRoomAgentStore = (opener: () => Promise<Database>) => ({
  ...createRoomStore(opener),
  ...createAgentStore(opener),
});
