import type { ChatWebViewTheme } from '@/chat-page/channel';

const VARIABLES = {
  bg: '--bg',
  surface: '--surface',
  surfaceHover: '--surface-hover',
  border: '--border',
  text: '--text',
  textSecondary: '--text-secondary',
  textTertiary: '--text-tertiary',
  brand: '--brand',
  brandDark: '--brand-dark',
  brandLight: '--brand-light',
  ownMessage: '--own-message',
  error: '--error',
  success: '--success',
  warning: '--warning',
} as const;

/** The style variables that a palette sets; an absent or empty colour sets none. */
export function themeVariables(
  colors: ChatWebViewTheme['colors'],
): [name: string, value: string][] {
  return Object.entries(VARIABLES).flatMap(([entry, name]): [string, string][] => {
    const value = colors?.[entry as keyof typeof VARIABLES];
    return value ? [[name, value]] : [];
  });
}
