import type { TextStyle } from 'react-native';

/**
 * The text sizes of the public pages. Their long texts need larger letters and more line spacing than the
 * app's screens.
 */
export const pageTypography = {
  display: { fontSize: 42, lineHeight: 52, fontWeight: '800' },
  compactDisplay: { fontSize: 32, lineHeight: 42, fontWeight: '800' },
  lead: { fontSize: 18, lineHeight: 30 },
  title: { fontSize: 28, lineHeight: 38, fontWeight: '700' },
  heading: { fontSize: 20, lineHeight: 28, fontWeight: '700' },
  subheading: { fontSize: 16, lineHeight: 24, fontWeight: '600' },
  body: { fontSize: 16, lineHeight: 28 },
  small: { fontSize: 14, lineHeight: 22 },
  eyebrow: { fontSize: 13, lineHeight: 18, fontWeight: '800', letterSpacing: 1.2 },
  code: { fontSize: 13, lineHeight: 21 },
} as const satisfies Record<string, TextStyle>;
