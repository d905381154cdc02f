import { getDb } from '@/storage/database';
import { MobileSQLiteStore } from '@/storage/mobileSQLiteStore';
import { createRoomAgentStore } from '@/storage/roomAgentStore';
import { createSessionChanges } from '@/storage/sessionChanges';
import { createSessionLookups } from '@/storage/sessionLookups';

/** The phone's index of sessions, machines and projects, and its replica of rooms and agents. */
export const db = Object.assign(
  new MobileSQLiteStore(getDb),
  createSessionChanges(getDb),
  createSessionLookups(getDb),
  createRoomAgentStore(getDb),
);
