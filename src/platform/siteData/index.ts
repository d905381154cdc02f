/**
 * Asks the browser to keep what this site has stored, also when the disk runs low. It may refuse:
 * then it can clear the data under an open page.
 */
export async function keepSiteData(): Promise<void> {
  await globalThis.navigator?.storage?.persist?.();
}

/** Cleared files are made anew only by a new page. */
export const isHelpedByReload: boolean = true;
