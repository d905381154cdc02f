import type { RouteTable } from '@/routeTables/context';
import { phoneRoutes } from '@/routeTables/phone';

/** A path without a row of its own here shows the phone's screen inside the desktop's frame. */
export const desktopRoutes: RouteTable = {
  ...phoneRoutes,
  '(auth)/_layout': () => require('@/routes/desktop/(auth)/_layout'),
  '(auth)/login': () => require('@/routes/desktop/(auth)/login'),
  index: () => require('@/routes/desktop/index'),
  '(main)/machine-agents': () => require('@/routes/desktop/(main)/machine-agents'),
  '(main)/machine-sharing': () => require('@/routes/desktop/(main)/machine-sharing'),
  '(main)/machine/[machineId]': () => require('@/routes/desktop/(main)/machine/[machineId]'),
  '(main)/machines': () => require('@/routes/desktop/(main)/machines'),
  '(main)/chat/[sessionId]/index': () => require('@/routes/desktop/(main)/chat/[sessionId]/index'),
  '(main)/room-workspace': () => require('@/routes/desktop/(main)/room-workspace'),
  '(main)/voice-chief': () => require('@/routes/(main)/voice-chief-retired'),
};
