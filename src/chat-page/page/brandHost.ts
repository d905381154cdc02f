/** The host name and port of an address, which may lack the "https://". */
export function brandHost(address: string, publicHost: string): string {
  const text = address.trim();
  if (!text) return publicHost;
  try {
    return new URL(text.includes('://') ? text : `https://${text}`).host || text;
  } catch {
    return text.replace(/^https?:\/\//i, '').split('/')[0] || publicHost;
  }
}
