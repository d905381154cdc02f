import { nameFirst } from '@/ui/text/nameFirst';

export interface FailedFile {
  name: string;
  /** Why the file was not uploaded, as a text for people; empty if unknown. */
  reason: string;
}

/** For each reason, the names of the files that have failed for it. */
export function namesByReason(files: readonly FailedFile[]): [reason: string, names: string][] {
  const groups = new Map<string, string>();
  for (const { name, reason } of files) {
    const others = groups.get(reason);
    // Long names are shortened.
    const shown = nameFirst(name);
    groups.set(reason, others === undefined ? shown : `${others}, ${shown}`);
  }
  return [...groups];
}
