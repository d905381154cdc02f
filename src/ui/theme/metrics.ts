import type { TextStyle, ViewStyle } from 'react-native';
import { surface } from '@/platform/surface';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import type { ThemeColors } from './theme';

type ColorName = keyof ThemeColors;

interface Metrics {
  /** A screen of sections and cards. */
  page: { ground: ColorName; maxWidth: number; gap: number; paddingBottom: number };
  card: { ground: ColorName; border: ColorName; radius: number; machineRadius: number };
  section: { title: 'metadata' | 'desktop.sectionTitle'; inset: number };
  row: {
    minHeight: number;
    inset: number;
    paddingVertical: number;
    gap: number;
    icon: number;
    chevron: number;
    /** Between two rows, and how far from the edge it begins. */
    line: ColorName;
    lineStart: number;
    lineStartAfterIcon: number;
  };
  dialog: { maxWidth: number; padding: number; radius: number };
  /** Around the ways on and out at the end of a sheet, the one that acts first. */
  lastButtons: ViewStyle;
  /** What a row says at its end, after an icon. */
  status: { icon: number; step: 'secondary' | 'metadata' };
  /** "pill" is the smaller of the two, for what stands among other things. */
  button: {
    label: 'sectionTitle' | 'compactAction';
    box: ViewStyle;
    pill: ViewStyle;
    /** In a column whose words are centred. */
    centred: ViewStyle;
  };
  field: {
    ground: ColorName;
    border: ColorName;
    minHeight: number;
    radius: number;
    inset: number;
    lineInset: number;
    label: TextStyle;
  };
  /** The side of a button that shows only an icon. */
  iconButton: number;
  /** A button or field with others beside it. */
  control: { minHeight: number; borderRadius: number };
}

const onPhone: Metrics = {
  page: { ground: 'groupedBackground', maxWidth: 640, gap: 20, paddingBottom: 16 },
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
  dialog: { maxWidth: 320, padding: 20, radius: 20 },
  lastButtons: { gap: 4, paddingHorizontal: 16, paddingTop: 12, paddingBottom: 8 },
  status: { icon: 16, step: 'secondary' },
  button: {
    label: 'sectionTitle',
    box: { minHeight: 52, paddingHorizontal: 20, borderRadius: 14 },
    pill: { minHeight: 44, alignSelf: 'center', borderRadius: 22 },
    centred: {},
  },
  field: {
    ground: 'surface',
    border: 'border',
    minHeight: 54,
    radius: 14,
    inset: 16,
    lineInset: 12,
    label: { fontWeight: '500', paddingLeft: 2 },
  },
  iconButton: 44,
  control: { minHeight: 48, borderRadius: 12 },
};

const { iconButtonSize, standardControlHeight, radiusControl, radiusContainer } =
  desktopControlMetrics;

const onDesktop: Metrics = {
  page: { ground: 'bg', maxWidth: 1072, gap: 16, paddingBottom: 40 },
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
  dialog: { maxWidth: desktopControlMetrics.dialogWidth, padding: 16, radius: 12 },
  // The same order, from the right.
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
      // As wide as its words in a column too; the type does not know this width.
      width: 'fit-content' as 'auto',
    },
    pill: {},
    centred: { alignSelf: 'center' },
  },
  field: {
    ground: 'bg',
    border: 'groupedSeparator',
    minHeight: standardControlHeight,
    radius: radiusControl,
    inset: 12,
    lineInset: 8,
    label: {},
  },
  iconButton: iconButtonSize,
  control: { minHeight: standardControlHeight, borderRadius: radiusControl },
};

/** What the kit's pieces measure on this surface, and the colours that set them off the page. */
export const metrics = surface === 'desktop' ? onDesktop : onPhone;
