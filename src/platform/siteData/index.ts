/**
 * Asks the browser to keep this site's data when the disk is nearly full. If the browser refuses, it may
 * delete the data while the page is open.
 */
export async function keepSiteData(): Promise<void> {
  await globalThis.navigator?.storage?.persist?.();
}

/** True in a browser, because deleted files are only created again when the page is loaded again. */
export const isHelpedByReload: boolean = true;
