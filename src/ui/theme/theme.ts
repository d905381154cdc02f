import { createContext, useContext, useSyncExternalStore } from 'react';
import { createListeners } from '@/model/screen/eventBus';
import { getColorScheme, subscribeColorScheme } from '@/platform/colorScheme';
import { createPreference } from '@/storage/documents/preference';

type ThemeMode = 'light' | 'dark' | 'system';

export interface ThemeColors {
  /** Screens and sheets. */
  bg: string;
  /** Behind grouped lists. */
  groupedBackground: string;
  /** The cells of grouped lists. */
  groupedSurface: string;
  groupedSeparator: string;
  avatarGroupBg: string;
  /** Cards, bars and raised areas. */
  surface: string;
  /** Rows and buttons while pressed or hovered. */
  surfaceHover: string;
  sidebarBackground: string;
  selectionBackground: string;
  selectionBackgroundInactive: string;
  border: string;
  text: string;
  textSecondary: string;
  /** Placeholders and the like. */
  textTertiary: string;
  /** Times, labels and other metadata. */
  textMuted: string;
  textMutedOnSurface: string;
  /** Primary actions, links, activity. */
  brand: string;
  brandMuted: string;
  /** Primary buttons while pressed. */
  brandDark: string;
  /** Tinted backgrounds, disabled primary buttons. */
  brandLight: string;
  navigationSelected: string;
  ownMessage: string;
  /** The status colours without `Text` in their name are for icons and dots, the others for text. */
  error: string;
  errorText: string;
  success: string;
  successText: string;
  warning: string;
  warningText: string;
}

export const lightColors: ThemeColors = {
  bg: '#ffffff',
  groupedBackground: '#F2F2F7',
  groupedSurface: '#FFFFFF',
  groupedSeparator: '#D8D8DE',
  avatarGroupBg: '#E2E4E5',
  surface: '#fafafa',
  surfaceHover: '#f5f5f5',
  sidebarBackground: '#fafafa',
  selectionBackground: '#dce0e5',
  selectionBackgroundInactive: '#e3e5e9',
  border: '#f0f0f0',
  text: '#111111',
  textSecondary: '#666666',
  textTertiary: '#999999',
  textMuted: '#707070',
  textMutedOnSurface: '#626262',
  brand: '#4f46e5',
  brandMuted: '#574ee5',
  brandDark: '#4338ca',
  brandLight: '#eef2ff',
  navigationSelected: '#0070c9',
  ownMessage: 'rgba(59,130,246,0.08)',
  error: '#ef4444',
  errorText: '#b91c1c',
  success: '#22c55e',
  successText: '#15803d',
  warning: '#f59e0b',
  warningText: '#92400e',
};

export const darkColors: ThemeColors = {
  bg: '#0a0a0a',
  groupedBackground: '#000000',
  groupedSurface: '#1C1C1E',
  groupedSeparator: '#3A3A3C',
  avatarGroupBg: '#303234',
  surface: '#171717',
  surfaceHover: '#262626',
  sidebarBackground: '#17191c',
  selectionBackground: '#3a3f47',
  selectionBackgroundInactive: '#30353c',
  border: '#262626',
  text: '#fafafa',
  textSecondary: '#a3a3a3',
  textTertiary: '#737373',
  textMuted: '#969696',
  textMutedOnSurface: '#969696',
  brand: '#818cf8',
  brandMuted: '#9ca5fa',
  brandDark: '#6366f1',
  brandLight: '#1e1b4b',
  navigationSelected: '#62B9F0',
  ownMessage: 'rgba(96,165,250,0.12)',
  error: '#f87171',
  errorText: '#f87171',
  success: '#4ade80',
  successText: '#4ade80',
  warning: '#fbbf24',
  warningText: '#fbbf24',
};

// `public/index.html` reads the choice too, before the app has loaded.
const chosenMode = createPreference<ThemeMode>('vantorel:theme', (stored) =>
  stored === 'light' || stored === 'dark' ? stored : 'system',
);
const getChosenMode = (): ThemeMode => chosenMode.getState().value;
const setTheme = (mode: ThemeMode): void => void chosenMode.choose(mode);

export const restoreTheme = chosenMode.load;
// A phone that is still locked can't read the choice. `startUp` then calls `restoreTheme` once more later.
void restoreTheme();

const systemIsDarkNow = (): boolean => getColorScheme() === 'dark';

/**
 * Reports a change of the system's theme to all components at once. If each component had its own browser
 * listener, React could render between two of these listeners, and some rows would keep the old colours.
 */
const systemScheme = createListeners();
subscribeColorScheme(() => systemScheme.publish());

export interface Theme {
  mode: ThemeMode;
  isDark: boolean;
  setTheme: (mode: ThemeMode) => void;
  colors: ThemeColors;
}

/** Sets the light or the dark theme for everything inside, whatever the person has chosen. */
export const FixedTheme = createContext<'light' | 'dark' | null>(null);

export function useTheme(): Theme {
  const fixed = useContext(FixedTheme);
  const chosen = useSyncExternalStore(chosenMode.subscribe, getChosenMode);
  const mode = fixed ?? chosen;
  const systemIsDark = useSyncExternalStore(systemScheme.subscribe, systemIsDarkNow);
  const isDark = mode === 'system' ? systemIsDark : mode === 'dark';
  return { mode, isDark, setTheme, colors: isDark ? darkColors : lightColors };
}
