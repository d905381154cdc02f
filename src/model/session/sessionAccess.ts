import type { SessionPatch } from '@/model/session/session';

const FIELDS = [
  'canManage',
  'ownerName',
  'ownerPhone',
  'ownerEmail',
  'sharedMachineSession',
] as const;

/**
 * To whom a session belongs, and whether this account may manage it. Only the service reports these fields.
 * The local database does not store them, so `sessionsStore` keeps them in memory.
 */
export type SessionAccess = Pick<SessionPatch, (typeof FIELDS)[number]>;

/** The access fields that a report contains. */
export const accessOf = (report: SessionAccess): SessionAccess =>
  Object.fromEntries(
    FIELDS.filter((field) => report[field] !== undefined).map((field) => [field, report[field]]),
  );
