import { monospace } from '@/ui/theme/monospace';
import { themedStyles } from '@/ui/theme/themedStyles';

export const LINE_HEIGHT = 18;

export const codeText = { ...monospace, fontSize: 12, lineHeight: LINE_HEIGHT };

const TOKEN_COLORS = Object.entries({
  'keyword type': { dark: '#ff7b72', light: '#d73a49' },
  title: { dark: '#d2a8ff', light: '#6f42c1' },
  'attr attribute literal number': { dark: '#79c0ff', light: '#005cc5' },
  string: { dark: '#a5d6ff', light: '#032f62' },
  'built_in symbol': { dark: '#ffa657', light: '#e36209' },
  comment: { dark: '#8b949e', light: '#6a737d' },
  'name selector-tag': { dark: '#7ee787', light: '#22863a' },
});

/** The colour of each kind of token. Other kinds have the colour of plain code. */
export const useTokenStyles = themedStyles((_, isDark) =>
  Object.fromEntries(
    TOKEN_COLORS.flatMap(([tokens, { dark, light }]) =>
      tokens.split(' ').map((token) => [token, { color: isDark ? dark : light }] as const),
    ),
  ),
);

export const getCodeColors = (isDark: boolean) =>
  isDark
    ? { bg: '#0d1117', number: '#6e7681', divider: '#30363d', text: '#e6edf3', target: '#1f2937' }
    : { bg: '#fff', number: '#8c959f', divider: '#d0d7de', text: '#24292e', target: '#fff8c5' };
