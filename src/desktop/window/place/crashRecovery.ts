import { sanitizeDesktopRecoveryHref, showsSession } from '@/desktop/window/place/recoveryHref';
import * as read from '@/model/read/fields';
import { windowStorage } from '@/platform/windowStorage';

interface DesktopCrashRecoveryEntry {
  version: 1;
  accountId: string;
  href: string;
}

const KEY = 'vantorel.desktop.crashRecovery.v1';

/**
 * Stores the open page for the next start, in case the window state has none. Only one page is stored, for
 * the account that was used last. Returns false if it was not stored.
 */
export function recordDesktopCrashRecoveryRoute(
  href: string,
  accountId: string,
  storage = windowStorage('local'),
): boolean {
  const place = sanitizeDesktopRecoveryHref(href);
  if (!accountId || !place || !storage) return false;
  const entry: DesktopCrashRecoveryEntry = { version: 1, accountId, href: place };
  try {
    storage.setItem(KEY, JSON.stringify(entry));
    return true;
  } catch {
    return false;
  }
}

/**
 * Returns the stored page if it belongs to this account. An entry of another account or another version stays
 * stored. An unusable entry is removed.
 */
export function readDesktopCrashRecoveryRoute(
  accountId: string,
  storage = windowStorage('local'),
): string | null {
  if (!accountId || !storage) return null;
  try {
    const text = storage.getItem(KEY);
    if (text === null) return null;
    const entry: Partial<DesktopCrashRecoveryEntry> | null = JSON.parse(text);
    if (entry?.version !== 1 || entry.accountId !== accountId) return null;
    const place = sanitizeDesktopRecoveryHref(read.text(entry.href));
    if (place) return place;
  } catch {
    // The entry is unreadable, and is removed at the end of the function.
  }
  removeEntry(storage);
  return null;
}

/** Called when the page does not exist any more, so that the next start does not open it. */
export function forgetDesktopCrashRecoveryRoute(
  accountId: string,
  href: string,
  storage = windowStorage('local'),
): void {
  const stored = readDesktopCrashRecoveryRoute(accountId, storage);
  if (storage && stored && stored === sanitizeDesktopRecoveryHref(href)) removeEntry(storage);
}

export function forgetDesktopCrashRecoverySession(
  accountId: string,
  sessionId: string,
  storage = windowStorage('local'),
): void {
  const href = readDesktopCrashRecoveryRoute(accountId, storage);
  if (storage && showsSession(href, sessionId)) removeEntry(storage);
}

function removeEntry(storage: Pick<Storage, 'removeItem'>): void {
  try {
    storage.removeItem(KEY);
  } catch {
    // Not important, because the next entry replaces this one.
  }
}
