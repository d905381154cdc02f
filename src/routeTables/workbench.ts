import type { RouteTable } from '@/routeTables/context';

/** Pages for developers and journeys. Builds contain their code only if this variable is set. */
export const workbenchRoutes: RouteTable =
  process.env.EXPO_PUBLIC_WORKBENCH === '1'
    ? {
        'workbench/chat': () => require('@/routes/workbench/chat'),
        'workbench/controls': () => require('@/routes/workbench/controls'),
        'workbench/database': () => require('@/routes/workbench/database'),
        'workbench/settings': () => require('@/routes/workbench/settings'),
        '(main)/workbench/shortcuts': () => require('@/routes/(main)/workbench/shortcuts'),
        'workbench/sync': () => require('@/routes/workbench/sync'),
      }
    : {};
