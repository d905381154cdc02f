import { createRouteContext, type RouteTable } from '@/shell/routeContext';

/**
 * The phone's routes. A row stands here once its screen exists. The desktop and browser surfaces
 * get tables of their own, so that a bundle carries only its own screens.
 */
const phoneRoutes: RouteTable = {
  '(auth)/_layout': () => require('@/routes/(auth)/_layout'),
  '(auth)/login': () => require('@/routes/(auth)/login'),
  '(main)/_layout': () => require('@/routes/(main)/_layout'),
  '(main)/agents/index': () => require('@/routes/(main)/agents/index'),
  '(main)/chat/[sessionId]/index': () => require('@/routes/(main)/chat/[sessionId]/index'),
  '(main)/index': () => require('@/routes/(main)/index'),
  '(main)/profile': () => require('@/routes/(main)/profile'),
  '(main)/project': () => require('@/routes/(main)/project'),
  '(main)/room-workspace': () => require('@/routes/(main)/room-workspace'),
  '(main)/spaces/index': () => require('@/routes/(main)/spaces/index'),
  _layout: () => require('@/routes/_layout'),
  index: () => require('@/routes/index'),
};

/** Pages for developers and journeys. A build without the setting carries none of their code. */
const workbenchRoutes: RouteTable =
  process.env.EXPO_PUBLIC_WORKBENCH === '1'
    ? {
        'workbench/chat': () => require('@/routes/workbench/chat'),
        'workbench/controls': () => require('@/routes/workbench/controls'),
        'workbench/database': () => require('@/routes/workbench/database'),
      }
    : {};

export const ctx = createRouteContext({ ...phoneRoutes, ...workbenchRoutes });
