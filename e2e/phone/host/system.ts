import type { ShareSheet, SystemAlert, SystemPicker } from '../phone';

/** What the app has made the system show above it, in order, until the test deals with it. */
export function createSystem() {
  return {
    alerts: [] as SystemAlert[],
    photoPickers: [] as SystemPicker[],
    documentPickers: [] as SystemPicker[],
    shareSheets: [] as ShareSheet[],
    /** The link that has started the app. */
    launchUrl: null as string | null,
    clipboard: '',
    badge: 0,
    /** The person has refused it, and changes that in the system's settings alone. */
    hidesCamera: false,
    activity: 'active' as 'active' | 'inactive' | 'background',
    /** What the app is told of it: an Android app in the background has none. */
    hasNetwork: true,
  };
}

export type System = ReturnType<typeof createSystem>;
