export type ColorScheme = 'light' | 'dark';

const query =
  typeof window === 'undefined' ? null : window.matchMedia('(prefers-color-scheme: dark)');

export const getColorScheme = (): ColorScheme => (query?.matches ? 'dark' : 'light');

export function subscribeColorScheme(listener: (scheme: ColorScheme) => void): () => void {
  const changed = () => listener(getColorScheme());
  query?.addEventListener('change', changed);
  return () => query?.removeEventListener('change', changed);
}
