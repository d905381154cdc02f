/**
 * Asks the browser to keep this site's data when the disk is nearly full. If the browser refuses, it may
 * delete the data while the page is open.
 */
export async function keepSiteData(): Promise<void> {
  await globalThis.navigator?.storage?.persist?.();
}

/**
 * Whether a device that can't save may be able to do so after the page was loaded again. A browser can
 * delete the site's files while the page is open, and creates new ones only when the page loads.
 */
export const reloadRestoresStorage: boolean = true;
