import { type AppRouteTable, sharedRoutes } from '@/routeTables/shared';

export const desktopRoutes: AppRouteTable = {
  ...sharedRoutes,
  '(auth)/_layout': () => require('@/routes/desktop/(auth)/_layout'),
  '(auth)/login': () => require('@/routes/desktop/(auth)/login'),
  '(main)/_layout': () => require('@/routes/desktop/(main)/_layout'),
  '(main)/agents/[agentId]/index': () => require('@/routes/desktop/(main)/agents/[agentId]/index'),
  '(main)/agents/[agentId]/settings': () =>
    require('@/routes/desktop/(main)/agents/[agentId]/settings'),
  '(main)/agents/index': () => require('@/routes/desktop/(main)/agents/index'),
  '(main)/agents/new': () => require('@/routes/desktop/(main)/agents/new'),
  '(main)/chat/[sessionId]/index': () => require('@/routes/desktop/(main)/chat/[sessionId]/index'),
  '(main)/chat/[sessionId]/preview': () =>
    require('@/routes/desktop/(main)/chat/[sessionId]/preview'),
  '(main)/index': () => require('@/routes/desktop/(main)/index'),
  '(main)/machine-agents': () => require('@/routes/desktop/(main)/machine-agents'),
  '(main)/machine-sharing': () => require('@/routes/desktop/(main)/machine-sharing'),
  '(main)/machine/[machineId]': () => require('@/routes/desktop/(main)/machine/[machineId]'),
  '(main)/machines': () => require('@/routes/desktop/(main)/machines'),
  '(main)/profile': () => require('@/routes/desktop/(main)/profile'),
  '(main)/room-workspace': () => require('@/routes/desktop/(main)/room-workspace'),
  '(main)/spaces/agent-add': () => require('@/routes/desktop/(main)/spaces/agent-add'),
  '(main)/spaces/agent-settings': () => require('@/routes/desktop/(main)/spaces/agent-settings'),
  '(main)/spaces/agent-settings-mode': () =>
    require('@/routes/desktop/(main)/spaces/agent-settings'),
  '(main)/spaces/details': () => require('@/routes/desktop/(main)/spaces/details'),
  '(main)/spaces/index': () => require('@/routes/desktop/(main)/spaces/index'),
  '(main)/spaces/invite': () => require('@/routes/desktop/(main)/spaces/invite'),
  '(main)/spaces/manage': () => require('@/routes/desktop/(main)/spaces/manage'),
  '(main)/spaces/members': () => require('@/routes/desktop/(main)/spaces/members'),
  '(main)/project': () => require('@/routes/desktop/(main)/project'),
  '(main)/voice-chief': () => require('@/routes/(main)/voice-chief-retired'),
  _layout: () => require('@/routes/desktop/_layout'),
  index: () => require('@/routes/desktop/index'),
};
