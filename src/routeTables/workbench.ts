import type { RouteTable } from '@/routeTables/context';

/** Pages for developers and journeys. Builds contain their code only if this variable is set. */
export const workbenchRoutes: RouteTable =
  process.env.EXPO_PUBLIC_WORKBENCH === '1'
    ? {
        'workbench/chat': () => require('@/workbench/chat/ChatGallery').ChatGallery,
        'workbench/controls': () => require('@/workbench/controls/ControlsGallery').ControlsGallery,
        'workbench/database': () => require('@/workbench/DatabaseWorkbench').DatabaseWorkbench,
        'workbench/settings': () => require('@/workbench/controls/SettingsExample').SettingsExample,
        '(main)/workbench/shortcuts': () =>
          require('@/workbench/ShortcutsWorkbench').ShortcutsWorkbench,
        'workbench/sync': () => require('@/workbench/SyncWorkbench').SyncWorkbench,
      }
    : {};
