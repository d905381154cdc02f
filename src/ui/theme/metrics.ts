import type { TextStyle, ViewStyle } from 'react-native';
import { surface } from '@/platform/surface';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { desktopNarrowColumn, desktopPageColumn } from '@/ui/desktop/workspaceMetrics';
import type { ThemeColors } from './theme';

type ColorName = keyof ThemeColors;

/** `ground` is always the colour of a background. */
interface Metrics {
  /** For a screen with sections and cards. */
  page: {
    ground: ColorName;
    maxWidth: number;
    /** For long texts. */
    narrowWidth: number;
    /** For the rows of a list that fills the page. */
    row: ViewStyle;
    gap: number;
    paddingBottom: number;
  };
  card: { ground: ColorName; border: ColorName; radius: number; machineRadius: number };
  section: { title: 'metadata' | 'desktop.sectionTitle'; inset: number };
  row: {
    minHeight: number;
    inset: number;
    paddingVertical: number;
    gap: number;
    icon: number;
    chevron: number;
    /** The line between two rows: its colour, and how far from the edge it begins. */
    line: ColorName;
    lineStart: number;
    lineStartAfterIcon: number;
  };
  dialog: {
    maxWidth: number;
    padding: number;
    radius: number;
    borderWidth: number;
    /** Dims the screen behind the dialog. */
    backdrop: string;
  };
  /** The group of buttons at the end of a sheet. The main button comes first. */
  lastButtons: ViewStyle;
  /** The status at the end of a row, with an icon before it. */
  status: { icon: number; step: 'secondary' | 'metadata' };
  /** "box" is the normal shape. On the phone, "pill" makes a button smaller and round. */
  button: {
    label: 'sectionTitle' | 'compactAction';
    box: ViewStyle;
    pill: ViewStyle;
    /** Added to a button that is in a column with centred text. */
    centred: ViewStyle;
    /** The tone of a "plain" button, such as "Cancel" beside the main button. */
    plain: 'plain' | 'secondary';
  };
  field: {
    ground: ColorName;
    border: ColorName;
    minHeight: number;
    radius: number;
    inset: number;
    paddingVertical: number;
    label: TextStyle;
  };
  /** The width and height of a button that shows only an icon. */
  iconButton: number;
  /** A button or field that has other controls beside it. */
  control: { minHeight: number; borderRadius: number };
}

const onPhone: Metrics = {
  page: {
    ground: 'groupedBackground',
    maxWidth: 640,
    narrowWidth: 640,
    row: {},
    gap: 20,
    paddingBottom: 16,
  },
  card: { ground: 'groupedSurface', border: 'border', radius: 14, machineRadius: 18 },
  section: { title: 'metadata', inset: 16 },
  row: {
    minHeight: 56,
    inset: 16,
    paddingVertical: 10,
    gap: 8,
    icon: 20,
    chevron: 18,
    line: 'groupedSeparator',
    lineStart: 16,
    lineStartAfterIcon: 48,
  },
  dialog: {
    maxWidth: 320,
    padding: 20,
    radius: 20,
    borderWidth: 0,
    backdrop: 'rgba(0, 0, 0, 0.4)',
  },
  lastButtons: { gap: 4, paddingHorizontal: 16, paddingTop: 12, paddingBottom: 8 },
  status: { icon: 16, step: 'secondary' },
  button: {
    label: 'sectionTitle',
    box: { minHeight: 52, paddingHorizontal: 20, paddingVertical: 8, borderRadius: 14 },
    pill: { minHeight: 44, maxWidth: '100%', alignSelf: 'center', borderRadius: 22 },
    centred: {},
    plain: 'plain',
  },
  field: {
    ground: 'surface',
    border: 'border',
    minHeight: 54,
    radius: 14,
    inset: 16,
    paddingVertical: 12,
    label: { fontWeight: '500', paddingLeft: 2 },
  },
  iconButton: 44,
  control: { minHeight: 48, borderRadius: 12 },
};

const { iconButtonSize, standardControlHeight, radiusControl, radiusContainer } =
  desktopControlMetrics;

const onDesktop: Metrics = {
  page: {
    ground: 'bg',
    maxWidth: desktopPageColumn.maxWidth,
    narrowWidth: desktopNarrowColumn.maxWidth,
    row: { width: '100%', maxWidth: desktopPageColumn.maxWidth, alignSelf: 'center' },
    gap: 16,
    paddingBottom: 40,
  },
  card: {
    ground: 'bg',
    border: 'groupedSeparator',
    radius: radiusContainer,
    machineRadius: radiusContainer,
  },
  section: { title: 'desktop.sectionTitle', inset: 4 },
  row: {
    minHeight: 44,
    inset: 12,
    paddingVertical: 8,
    gap: 10,
    icon: 18,
    chevron: 14,
    line: 'border',
    lineStart: 0,
    lineStartAfterIcon: 0,
  },
  dialog: {
    maxWidth: desktopControlMetrics.dialogWidth,
    padding: 16,
    radius: 12,
    borderWidth: 1,
    backdrop: 'rgba(0, 0, 0, 0.2)',
  },
  // The buttons are in reverse order: the main button is at the right end.
  lastButtons: {
    flexDirection: 'row-reverse',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    paddingBottom: 16,
  },
  status: { icon: 14, step: 'metadata' },
  button: {
    label: 'compactAction',
    box: {
      minHeight: standardControlHeight,
      paddingHorizontal: 14,
      borderRadius: radiusControl,
      // Keeps a column from stretching the button. The cast is needed because React Native's type doesn't
      // know `fit-content`.
      width: 'fit-content' as 'auto',
    },
    pill: {},
    centred: { alignSelf: 'center' },
    plain: 'secondary',
  },
  field: {
    ground: 'bg',
    border: 'groupedSeparator',
    minHeight: standardControlHeight,
    radius: radiusControl,
    inset: 12,
    paddingVertical: 8,
    label: {},
  },
  iconButton: iconButtonSize,
  control: { minHeight: standardControlHeight, borderRadius: radiusControl },
};

/** The sizes and background colours of the kit's components on this surface. */
export const metrics = surface === 'desktop' ? onDesktop : onPhone;

const { inset, icon, gap } = metrics.row;

/** Where the text of a row with an icon begins. The icon's column is 4 wider than the icon. */
export const rowTextStart = inset + icon + 4 + gap;
