import type { RouteTable } from '@/routeTables/context';
import { workbenchRoutes } from '@/routeTables/workbench';

/** The external connections are gone, and old links to them say so. */
const retiredRoutes: RouteTable = {
  '(main)/chat/[sessionId]/external-channel/conversation': () =>
    require('@/routes/(main)/chat/[sessionId]/external-channel/conversation'),
  '(main)/chat/[sessionId]/external-channel/index': () =>
    require('@/routes/(main)/chat/[sessionId]/external-channel/index'),
  '(main)/chat/[sessionId]/external-channel/prompt': () =>
    require('@/routes/(main)/chat/[sessionId]/external-channel/prompt'),
  '(main)/chat/[sessionId]/external-channel/wechat-rpa': () =>
    require('@/routes/(main)/chat/[sessionId]/external-channel/wechat-rpa'),
  '(main)/feishu': () => require('@/routes/(main)/feishu'),
  '(main)/wechat-rpa': () => require('@/routes/(main)/wechat-rpa'),
  '(main)/wecom': () => require('@/routes/(main)/wecom'),
  'skills/use-wechat': () => require('@/routes/skills/use-wechat'),
};

/** The desktop has these too, but for those that its own table replaces. */
export const phoneRoutes: RouteTable = {
  '+not-found': () => require('@/routes/+not-found'),
  '(auth)/_layout': () => require('@/routes/(auth)/_layout'),
  '(auth)/login': () => require('@/routes/(auth)/login'),
  '(main)/_layout': () => require('@/routes/(main)/_layout'),
  '(main)/add-machine': () => require('@/routes/(main)/add-machine'),
  '(main)/agents/[agentId]/index': () => require('@/routes/(main)/agents/[agentId]/index'),
  '(main)/agents/[agentId]/settings': () => require('@/routes/(main)/agents/[agentId]/settings'),
  '(main)/agents/index': () => require('@/routes/(main)/agents/index'),
  '(main)/agents/new': () => require('@/routes/(main)/agents/new'),
  '(main)/chat-font-size': () => require('@/routes/(main)/chat-font-size'),
  '(main)/chat/[sessionId]/index': () => require('@/routes/(main)/chat/[sessionId]/index'),
  '(main)/create-project': () => require('@/routes/(main)/create-project'),
  '(main)/general-settings': () => require('@/routes/(main)/general-settings'),
  '(main)/chat/[sessionId]/preview': () => require('@/routes/(main)/chat/[sessionId]/preview'),
  '(main)/index': () => require('@/routes/(main)/index'),
  '(main)/machine-agents': () => require('@/routes/(main)/machine-agents'),
  '(main)/machine-install': () => require('@/routes/(main)/machine-install'),
  '(main)/machine-sharing': () => require('@/routes/(main)/machine-sharing'),
  '(main)/machine/[machineId]': () => require('@/routes/(main)/machine/[machineId]'),
  '(main)/machines': () => require('@/routes/(main)/machines'),
  '(main)/organizations': () => require('@/routes/(main)/organizations'),
  '(main)/profile': () => require('@/routes/(main)/profile'),
  '(main)/project': () => require('@/routes/(main)/project'),
  '(main)/room-join': () => require('@/routes/(main)/room-join'),
  '(main)/room-workspace': () => require('@/routes/(main)/room-workspace'),
  '(main)/scan': () => require('@/routes/(main)/scan'),
  '(main)/spaces/agent-add': () => require('@/routes/(main)/spaces/agent-add'),
  '(main)/spaces/agent-settings': () => require('@/routes/(main)/spaces/agent-settings'),
  '(main)/spaces/agent-settings-mode': () => require('@/routes/(main)/spaces/agent-settings-mode'),
  '(main)/spaces/agents': () => require('@/routes/(main)/spaces/agents'),
  '(main)/spaces/browser-sessions': () => require('@/routes/(main)/spaces/browser-sessions'),
  '(main)/spaces/details': () => require('@/routes/(main)/spaces/details'),
  '(main)/spaces/index': () => require('@/routes/(main)/spaces/index'),
  '(main)/spaces/invite': () => require('@/routes/(main)/spaces/invite'),
  '(main)/spaces/manage': () => require('@/routes/(main)/spaces/manage'),
  '(main)/spaces/members': () => require('@/routes/(main)/spaces/members'),
  '(main)/spaces/open-on-computer': () => require('@/routes/(main)/spaces/open-on-computer'),
  '(main)/voice-chief': () => require('@/routes/(main)/voice-chief'),
  _layout: () => require('@/routes/_layout'),
  'account-security': () => require('@/routes/account-security'),
  'authorize/[intentId]': () => require('@/routes/authorize/[intentId]'),
  desktop: () => require('@/routes/desktop'),
  docs: () => require('@/routes/docs'),
  index: () => require('@/routes/index'),
  landing: () => require('@/routes/landing'),
  'machine-invites/[token]': () => require('@/routes/machine-invites/[token]'),
  'notification-open': () => require('@/routes/notification-open'),
  privacy: () => require('@/routes/privacy'),
  'spaces/[roomId]': () => require('@/routes/spaces/[roomId]'),
  support: () => require('@/routes/support'),
  ...retiredRoutes,
  ...workbenchRoutes,
};
