import type { Database } from '@/platform/database/types';
import { createAgentStore } from '@/storage/agentStore';
import { createRoomStore } from '@/storage/roomStore';

/** The phone's replica of each account's rooms and agents. */
export const createRoomAgentStore = (opener: () => Promise<Database>) => ({
  ...createRoomStore(opener),
  ...createAgentStore(opener),
});
