/*
 * Holds the routes that the phone and desktop tables have in common, and the type that both tables
 * must satisfy. Both spread `sharedRoutes` first and then add their own screens. The workbench
 * routes are spread in last and are an empty object unless their build variable is set.
 * `sharedRoutes` is typed with plain string keys, so the compiler doesn't count a root tab in it
 * towards `AppRouteTable`: the phone and desktop tables each have to name their tabs themselves.
 */
import type { RouteTable } from '@/routeTables/context';
import { workbenchRoutes } from '@/routeTables/workbench';
import type { RootTabRoute } from '@/shell/tabs/mobileRootTab';

/** The routes for signed-in people. A table without one of the root tabs doesn't compile. */
export type AppRouteTable = RouteTable & Record<`(main)/${RootTabRoute}`, RouteTable[string]>;

/** Sessions can't be connected to other chat apps, such as WeChat. Old links to such connections open this page. */
const retired = () =>
  require('@/chat/retired/RetiredExternalChannelScreen').RetiredExternalChannelScreen;

/**
 * Each old path has its own entry because the context looks up exact keys:
 * `external-channel/index` doesn't cover the paths beside it.
 */
const retiredRoutes: RouteTable = {
  '(main)/chat/[sessionId]/external-channel/conversation': retired,
  '(main)/chat/[sessionId]/external-channel/index': retired,
  '(main)/chat/[sessionId]/external-channel/prompt': retired,
  '(main)/chat/[sessionId]/external-channel/wechat-rpa': retired,
  '(main)/feishu': retired,
  '(main)/wechat-rpa': retired,
  '(main)/wecom': retired,
  'skills/use-wechat': retired,
};

/** The routes with the same screen on the phone and on the desktop. */
export const sharedRoutes: RouteTable = {
  '+not-found': () => require('@/shell/redirects').StartRedirect,
  '(main)/add-machine': () => require('@/machines/add/AddMachineScreen').AddMachineScreen,
  '(main)/chat-font-size': () =>
    require('@/settings/general/ChatFontSizeScreen').ChatFontSizeScreen,
  '(main)/create-project': () =>
    require('@/projects/create/CreateProjectScreen').CreateProjectScreen,
  '(main)/general-settings': () =>
    require('@/settings/general/GeneralSettingsScreen').GeneralSettingsScreen,
  '(main)/machine-install': () =>
    require('@/machines/install/MachineInstallScreen').MachineInstallScreen,
  '(main)/organizations': () => require('@/shell/redirects').RetiredOrganizationsRoute,
  '(main)/room-join': () => require('@/rooms/join/NativeRoomInviteScreen').NativeRoomInviteScreen,
  '(main)/spaces/agents': () => require('@/rooms/settings/roomRedirects').RoomAgentsRoute,
  '(main)/spaces/browser-sessions': () =>
    require('@/rooms/settings/roomRedirects').RoomBrowserSessionsRoute,
  '(main)/spaces/open-on-computer': () =>
    require('@/rooms/settings/roomRedirects').RoomOpenOnComputerRoute,
  'account-security': () =>
    require('@/sign-in/account-security/AccountSecurityRoute').AccountSecurityRoute,
  'authorize/[intentId]': () =>
    require('@/sign-in/authorization/DeviceAuthorizationScreen').DeviceAuthorizationScreen,
  desktop: () => require('@/shell/DesktopEntryRoute').DesktopEntryRoute,
  // The browser table has entries of its own for `docs`, `landing`, `privacy` and `support`. In
  // the apps these addresses lead to `StartRedirect`, the same component that `+not-found` uses.
  docs: () => require('@/shell/redirects').StartRedirect,
  landing: () => require('@/shell/redirects').StartRedirect,
  'machine-invites/[token]': () =>
    require('@/machines/invitation/MachineInviteScreen').MachineInviteScreen,
  'notification-open': () =>
    require('@/shell/push/NativeNotificationOpenScreen').NativeNotificationOpenScreen,
  privacy: () => require('@/shell/redirects').StartRedirect,
  'spaces/[roomId]': () => require('@/shell/RoomRoute').RoomRoute,
  support: () => require('@/shell/redirects').StartRedirect,
  ...retiredRoutes,
  ...workbenchRoutes,
};
