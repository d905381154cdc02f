/** Opens an address outside the app: the browser, a store, a mail program. */
export async function openUrl(url: string): Promise<void> {
  window.open(url, '_blank', 'noopener,noreferrer');
}
