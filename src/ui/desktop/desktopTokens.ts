import type { TextStyle } from 'react-native';

/** Each platform's own interface font. */
export const desktopFontFamily =
  '-apple-system, BlinkMacSystemFont, "SF Pro Text", "Segoe UI", Roboto, Helvetica, Arial, sans-serif';

const style = (fontSize: number, lineHeight: number, fontWeight: '400' | '500' | '600') =>
  ({ fontFamily: desktopFontFamily, fontSize, lineHeight, fontWeight }) satisfies TextStyle;

export const desktopTypography = {
  pageTitle: style(20, 27, '500'),
  dialogTitle: style(15, 21, '600'),
  windowTitle: style(14, 20, '500'),
  roomTitle: style(15, 21, '600'),
  sidebarRoomTitle: style(15, 21, '500'),
  sidebarSection: style(14, 20, '500'),
  sidebarItem: style(14, 20, '400'),
  sidebarPreview: style(13, 18, '400'),
  sectionTitle: style(13, 18, '600'),
  body: style(14, 21, '400'),
  chatBody: style(14, 21, '400'),
  control: style(13, 18, '500'),
  metadata: style(12, 17, '400'),
  caption: style(11, 16, '400'),
  /** Has no font. Components that show code add a monospaced one. */
  code: { fontSize: 13, lineHeight: 19, fontWeight: '400' },
} as const satisfies Record<string, TextStyle>;

/** The kit takes its distances from `ui/theme/metrics.ts`. */
export const desktopSpacing = {
  unit: 4,
  pageGutter: 24,
  compactPageGutter: 16,
  sectionGap: 20,
  rowHorizontal: 16,
  controlGap: 8,
} as const;

export const desktopControlMetrics = {
  headerHeight: 44,
  compactControlHeight: 32,
  standardControlHeight: 36,
  iconButtonSize: 36,
  iconGlyphSize: 18,
  compactIconGlyphSize: 16,
  disclosureIconSize: 14,
  rowMinHeight: 52,
  popoverWidth: 340,
  dialogWidth: 480,
  radiusSmall: 6,
  radiusControl: 8,
  radiusContainer: 10,
} as const;

export const desktopComposerMetrics = {
  input: style(14, 20, '400'),
  inputMinHeight: 24,
  inputMaxHeight: 104,
  minHeight: 74,
  toolbarHeight: 44,
  radius: 10,
} as const;
