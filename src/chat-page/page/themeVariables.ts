import type { ChatWebViewTheme } from '@/chat-page/channel';
import { withOpacity } from '@/ui/theme/withOpacity';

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

type Entry = keyof typeof VARIABLES;

/**
 * Mixed colours: a share of one colour over another, or over whatever is beneath. Style sheets can mix
 * colours only from Chrome 111 on.
 */
const MIXED: [name: string, color: Entry, share: number, ground?: Entry][] = [
  ['--line', 'text', 0.1],
  ['--wash', 'text', 0.06],
  ['--scroll-bar', 'text', 0.28],
  ['--brand-wash', 'brand', 0.07],
  ['--brand-tint', 'brand', 0.11],
  ['--success-text', 'success', 0.6, 'text'],
  ['--error-text', 'error', 0.78, 'text'],
  ['--error-line', 'error', 0.32],
  ['--error-wash', 'error', 0.05, 'surface'],
  ['--warning-text', 'warning', 0.6, 'text'],
  ['--warning-line', 'warning', 0.26],
  ['--warning-wash', 'warning', 0.07],
  ['--warning-tint', 'warning', 0.11],
];

/** The style variables that a palette sets; an absent or empty colour sets none. */
export function themeVariables(
  colors: ChatWebViewTheme['colors'],
): [name: string, value: string][] {
  const own = Object.entries(VARIABLES).map(([entry, name]) => [name, colors?.[entry as Entry]]);
  const mixed = MIXED.map(([name, color, share, ground]) => [
    name,
    mix(colors?.[color], share, ground ? colors?.[ground] : null),
  ]);
  return [...own, ...mixed].filter((variable): variable is [string, string] => !!variable[1]);
}

const isPlain = (color?: string | null): color is string => /^#[\da-f]{6}$/i.test(color ?? '');

/** If `ground` is null, the result is a transparent colour. */
function mix(color: string | undefined, share: number, ground: string | undefined | null) {
  if (!isPlain(color)) return undefined;
  if (ground === null) return withOpacity(color, share);
  if (!isPlain(ground)) return undefined;
  const channels = [1, 3, 5].map((start) => {
    const [over, under] = [color, ground].map((one) => parseInt(one.slice(start, start + 2), 16));
    return Math.round((over ?? 0) * share + (under ?? 0) * (1 - share));
  });
  return `rgb(${channels})`;
}
