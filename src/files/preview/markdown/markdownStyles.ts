import { StyleSheet } from 'react-native';
import { codeText } from '@/files/preview/code/codeStyles';
import { monospace } from '@/ui/theme/monospace';
import type { ThemeColors } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';

const getMarkdownPreviewPalette = (colors: ThemeColors, isDark: boolean) => ({
  blockSurface: isDark ? colors.surface : '#f6f6f7',
  blockBorder: isDark ? '#3a3a3a' : '#d1d1d6',
  inlineCodeSurface: isDark ? '#242426' : '#f1f1f3',
  mutedText: isDark ? colors.textSecondary : '#3a3a3c',
});

function getMarkdownPreviewStyles(colors: ThemeColors, isDark: boolean) {
  const palette = getMarkdownPreviewPalette(colors, isDark);
  const { blockSurface: backgroundColor, blockBorder: borderColor } = palette;
  const line = StyleSheet.hairlineWidth;
  return {
    page: { paddingHorizontal: 16, paddingVertical: 10 },
    block: { paddingVertical: 5 },
    body: { color: colors.text, fontSize: 14, lineHeight: 22 },
    muted: { color: palette.mutedText },
    heading1: { marginTop: 6, fontSize: 22, lineHeight: 30, fontWeight: '700' },
    heading2: { marginTop: 6, fontSize: 18, lineHeight: 26, fontWeight: '600' },
    heading3: { marginTop: 4, fontSize: 16, lineHeight: 24, fontWeight: '600' },
    strong: { fontWeight: '700' },
    em: { fontStyle: 'italic' },
    del: { textDecorationLine: 'line-through' },
    link: { color: colors.brand },
    inlineCode: { ...monospace, fontSize: 13, backgroundColor: palette.inlineCodeSurface },
    codeBlock: { borderWidth: line, borderRadius: 8, borderColor, backgroundColor },
    code: { ...codeText, padding: 12, color: colors.text },
    quote: { gap: 8, padding: 10, borderLeftWidth: 3, borderColor, backgroundColor },
    rule: { height: line, marginVertical: 8, backgroundColor: borderColor },
    list: { gap: 4 },
    row: { flexDirection: 'row' },
    marker: { minWidth: 22, paddingRight: 6, textAlign: 'right' },
    item: { flex: 1, gap: 4 },
    table: { flex: 1, borderTopWidth: line, borderLeftWidth: line, borderColor },
    cell: { padding: 8, borderRightWidth: line, borderBottomWidth: line, borderColor },
    head: { backgroundColor },
  } as const;
}

export const useMarkdownStyles = themedStyles(getMarkdownPreviewStyles);
