/** Opens an address outside the app, for example in the browser, a store or a mail program. */
export async function openUrl(url: string): Promise<void> {
  window.open(url, '_blank', 'noopener,noreferrer');
}
