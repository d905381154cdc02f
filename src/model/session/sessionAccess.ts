import type { SessionPatch } from '@/model/session/session';

const FIELDS = [
  'canManage',
  'ownerName',
  'ownerPhone',
  'ownerEmail',
  'sharedMachineSession',
] as const;

/** Whose session it is and who may write in it. Only the service tells: no local record keeps it. */
export type SessionAccess = Pick<SessionPatch, (typeof FIELDS)[number]>;

/** As much of it as a report tells. */
export const accessOf = (report: SessionAccess): SessionAccess =>
  Object.fromEntries(
    FIELDS.filter((field) => report[field] !== undefined).map((field) => [field, report[field]]),
  );
