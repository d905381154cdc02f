import { getDb } from '@/storage/database/database';
import { createRoomAgentStore } from '@/storage/rooms/roomAgentStore';
import { createSessionChanges } from '@/storage/sessions/sessionChanges';
import { MobileSQLiteStore } from '@/storage/sessions/sessionIndexStore';
import { createSessionLookups } from '@/storage/sessions/sessionLookups';

/** The phone's index of sessions, machines and projects, and its replica of rooms and agents. */
export const db = Object.assign(
  new MobileSQLiteStore(getDb),
  createSessionChanges(getDb),
  createSessionLookups(getDb),
  createRoomAgentStore(getDb),
);
