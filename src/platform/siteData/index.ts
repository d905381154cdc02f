/**
 * Asks the browser not to delete this site's data when the disk is nearly full. If the browser refuses, it
 * may delete the data while the page is open.
 */
export async function keepSiteData(): Promise<void> {
  await globalThis.navigator?.storage?.persist?.();
}

/**
 * What may help if this device can't save anything. A browser can delete the site's files while the page is open,
 * and creates new ones only when the page loads. Without HTTPS, it creates none, and Safari and Firefox create none
 * in private windows.
 */
export const savingRemedy: 'space' | 'reload' | 'https' =
  globalThis.isSecureContext === false ? 'https' : 'reload';
