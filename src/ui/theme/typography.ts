import type { TextStyle } from 'react-native';
import { surface } from '@/platform/surface';
import { desktopTypography } from '@/ui/desktop/desktopTokens';

const mobileTypography = {
  largeTitle: { fontSize: 28, lineHeight: 36, fontWeight: '700' },
  navigationTitle: { fontSize: 17, lineHeight: 22, fontWeight: '600' },
  body: { fontSize: 17, lineHeight: 22, fontWeight: '400' },
  sectionTitle: { fontSize: 17, lineHeight: 22, fontWeight: '600' },
  listTitle: { fontSize: 17, lineHeight: 22, fontWeight: '600' },
  secondary: { fontSize: 15, lineHeight: 20, fontWeight: '400' },
  compactAction: { fontSize: 15, lineHeight: 20, fontWeight: '600' },
  metadata: { fontSize: 13, lineHeight: 18, fontWeight: '400' },
} as const satisfies Record<string, TextStyle>;

const onDesktop: Record<keyof typeof mobileTypography, TextStyle> = {
  largeTitle: desktopTypography.pageTitle,
  navigationTitle: desktopTypography.dialogTitle,
  body: desktopTypography.body,
  sectionTitle: desktopTypography.dialogTitle,
  listTitle: desktopTypography.sidebarSection,
  secondary: desktopTypography.body,
  compactAction: desktopTypography.control,
  metadata: desktopTypography.metadata,
};

/** The type scale of this surface. On the desktop, the same names have smaller sizes. */
export const typography = surface === 'desktop' ? onDesktop : mobileTypography;
