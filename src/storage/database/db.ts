import type { Database } from '@/platform/database/types';
import { getDb } from '@/storage/database/database';
import { createAgentStore } from '@/storage/rooms/agentStore';
import { createRoomMemberStore } from '@/storage/rooms/roomMemberStore';
import { createRoomMessageStore } from '@/storage/rooms/roomMessageStore';
import { createRoomSummaryStore } from '@/storage/rooms/roomSummaryStore';
import { createSessionChanges } from '@/storage/sessions/sessionChanges';
import { MobileSQLiteStore } from '@/storage/sessions/sessionIndexStore';
import { createSessionLookups } from '@/storage/sessions/sessionLookups';

const createRoomAgentStore = (opener: () => Promise<Database>) => ({
  ...createRoomSummaryStore(opener),
  ...createRoomMessageStore(opener),
  ...createRoomMemberStore(opener),
  ...createAgentStore(opener),
});

/** The phone's index of sessions, machines and projects, and its replica of rooms and agents. */
export const db = Object.assign(
  new MobileSQLiteStore(getDb),
  createSessionChanges(getDb),
  createSessionLookups(getDb),
  createRoomAgentStore(getDb),
);
