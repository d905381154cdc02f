import { SELECT_PARTS } from '@/storage/database/schema';
import {
  publishedSessions,
  SELECT_MACHINES,
  SELECT_META,
  SELECT_PROJECTS,
} from '@/storage/sessions/sessionQueries';

export const DATABASE_FILE = 'vantorel.db';

/** The lists of a large account fit into a cache of 16 MB, but not into SQLite's usual 2 MB. */
export const DATABASE_SETTINGS =
  'PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL; PRAGMA cache_size = -16000;';

/** The queries that every start runs before it can show the lists. */
export const FIRST_QUERIES = [
  SELECT_PARTS,
  SELECT_META,
  SELECT_MACHINES,
  SELECT_PROJECTS,
  publishedSessions(),
];
