import { namesSession, sanitizeDesktopRecoveryHref } from '@/desktop/window/place/recoveryHref';
import * as read from '@/model/read/fields';
import { windowStorage } from '@/platform/windowStorage';

interface DesktopCrashRecoveryEntry {
  version: 1;
  accountId: string;
  href: string;
}

const KEY = 'vantorel.desktop.crashRecovery.v1';

/**
 * The window has one entry, for the account that was used last. False when the place is not
 * remembered.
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

/** Another account's entry stays for when that one is back; a useless one is removed. */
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
    // An entry that cannot be read serves nobody, and is removed like a useless one.
  }
  removeEntry(storage);
  return null;
}

/** Called when nothing stands at the address any more, so that no start leads there. */
export function forgetDesktopCrashRecoveryRoute(
  accountId: string,
  href: string,
  storage = windowStorage('local'),
): void {
  const held = readDesktopCrashRecoveryRoute(accountId, storage);
  if (storage && held && held === sanitizeDesktopRecoveryHref(href)) removeEntry(storage);
}

/** Called when the session is gone, so that no start leads to it. */
export function forgetDesktopCrashRecoverySession(
  accountId: string,
  sessionId: string,
  storage = windowStorage('local'),
): void {
  const href = readDesktopCrashRecoveryRoute(accountId, storage);
  if (storage && namesSession(href, sessionId)) removeEntry(storage);
}

function removeEntry(storage: Pick<Storage, 'removeItem'>): void {
  try {
    storage.removeItem(KEY);
  } catch {
    // The next entry replaces it.
  }
}
