import type { SessionPatch } from '@/model/session/session';

const FIELDS = [
  'canManage',
  'ownerName',
  'ownerPhone',
  'ownerEmail',
  'sharedMachineSession',
] as const;

/**
 * Whose session it is, and whether this account may write in it. Only the service reports these fields;
 * the local database does not keep them.
 */
export type SessionAccess = Pick<SessionPatch, (typeof FIELDS)[number]>;

/** The access fields that a report contains. */
export const accessOf = (report: SessionAccess): SessionAccess =>
  Object.fromEntries(
    FIELDS.filter((field) => report[field] !== undefined).map((field) => [field, report[field]]),
  );
