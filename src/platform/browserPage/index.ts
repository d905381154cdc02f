import { saveToDownloads } from '@/platform/downloads';

/** What only a page in a web browser has. */

export const hasPage = typeof window !== 'undefined' && typeof document !== 'undefined';

/** Whether the visitor points with a mouse or the like, as against a finger. */
export const hasFinePointer = (): boolean => hasPage && matchMedia('(pointer: fine)').matches;

export const pageOrigin = (): string => (hasPage ? location.origin : '');

/** Empty where there is none. */
export const getUserAgent = (): string => (hasPage ? navigator.userAgent : '');

/** Loads another page, or this one anew, in place of the one that is shown. */
export const reloadAt = (path: string): void => location.replace(path);

/**
 * Opens an address that is still being asked for. The new page opens at once: a browser lets none
 * open later than the press that asked for it. With null for the address it closes again.
 */
export async function openWhenKnown(address: Promise<string | null>): Promise<void> {
  const page = window.open('', '_blank');
  if (page) page.opener = null;
  try {
    const url = await address;
    if (url === null) return page?.close();
    if (!page) throw new Error('The browser has blocked the page.');
    if (!/^https?:/.test(new URL(url).protocol)) throw new Error('No address of a file.');
    page.location.replace(url);
  } catch (error) {
    page?.close();
    throw error;
  }
}

export function saveBlob(name: string, blob: Blob): void {
  const uri = URL.createObjectURL(blob);
  void saveToDownloads({ uri, name });
  // The download reads the address a moment after the click.
  setTimeout(() => URL.revokeObjectURL(uri), 60_000);
}

/** What stands after the "#" of the address. */
export const getFragment = (): string => location.hash.slice(1);

/** Tells when another one is typed, or followed from a link. */
export function watchFragment(onChange: () => void): () => void {
  window.addEventListener('hashchange', onChange);
  return () => window.removeEventListener('hashchange', onChange);
}

/** Scrolls to the element with this id, and notes it in the address without a step in the history. */
export function goToFragment(id: string): void {
  history.replaceState(history.state, '', `#${id}`);
  document.getElementById(id)?.scrollIntoView();
}

/** How far below the upper edge of the window an element begins. */
export const topOf = (id: string): number =>
  document.getElementById(id)?.getBoundingClientRect().top ?? Number.POSITIVE_INFINITY;
