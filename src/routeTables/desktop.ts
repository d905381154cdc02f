import type { RouteTable } from '@/routeTables/context';
import { phoneRoutes } from '@/routeTables/phone';

/** A path without a row of its own here shows the phone's screen inside the desktop's frame. */
export const desktopRoutes: RouteTable = {
  ...phoneRoutes,
  '(main)/voice-chief': () => require('@/routes/(main)/voice-chief-retired'),
};
