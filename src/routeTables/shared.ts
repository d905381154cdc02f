import type { RouteTable } from '@/routeTables/context';
import { workbenchRoutes } from '@/routeTables/workbench';
import type { RootTabRoute } from '@/shell/tabs/mobileRootTab';

/** The routes for signed-in people. A table without one of the root tabs doesn't compile. */
export type AppRouteTable = RouteTable & Record<`(main)/${RootTabRoute}`, RouteTable[string]>;

/**
 * Sessions can no longer be connected to other chat apps, such as WeChat. Old links to these connections
 * open a page that says so.
 */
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

/** The routes with the same screen on the phone and on the desktop. */
export const sharedRoutes: RouteTable = {
  '+not-found': () => require('@/routes/+not-found'),
  '(main)/add-machine': () => require('@/routes/(main)/add-machine'),
  '(main)/chat-font-size': () => require('@/routes/(main)/chat-font-size'),
  '(main)/create-project': () => require('@/routes/(main)/create-project'),
  '(main)/general-settings': () => require('@/routes/(main)/general-settings'),
  '(main)/machine-install': () => require('@/routes/(main)/machine-install'),
  '(main)/organizations': () => require('@/routes/(main)/organizations'),
  '(main)/room-join': () => require('@/routes/(main)/room-join'),
  '(main)/scan': () => require('@/routes/(main)/scan'),
  '(main)/spaces/agents': () => require('@/routes/(main)/spaces/agents'),
  '(main)/spaces/browser-sessions': () => require('@/routes/(main)/spaces/browser-sessions'),
  '(main)/spaces/open-on-computer': () => require('@/routes/(main)/spaces/open-on-computer'),
  'account-security': () => require('@/routes/account-security'),
  'authorize/[intentId]': () => require('@/routes/authorize/[intentId]'),
  desktop: () => require('@/routes/desktop'),
  docs: () => require('@/routes/docs'),
  landing: () => require('@/routes/landing'),
  'machine-invites/[token]': () => require('@/routes/machine-invites/[token]'),
  'notification-open': () => require('@/routes/notification-open'),
  privacy: () => require('@/routes/privacy'),
  'spaces/[roomId]': () => require('@/routes/spaces/[roomId]'),
  support: () => require('@/routes/support'),
  ...retiredRoutes,
  ...workbenchRoutes,
};
