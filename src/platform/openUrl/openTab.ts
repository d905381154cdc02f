export function openTab(url: string): void {
  window.open(url, '_blank', 'noopener,noreferrer');
}
