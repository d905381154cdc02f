/*
 * Maps the paths of the desktop app to its screens, on top of the routes it shares with the phone.
 * Its own paths are the same as those in the phone table, so a path that opens on one also opens
 * on the other, though `(main)/scan` and `(main)/voice-chief` lead to components from
 * `@/shell/redirects` here. Each value is a function, so a screen's code runs when the route
 * context first looks its path up, not when this table is imported. Several room paths take
 * different exports from one module, `desktopRoomRoutes`.
 */
import { type AppRouteTable, sharedRoutes } from '@/routeTables/shared';

/**
 * The shared routes come first, so an entry below with the same path would replace the shared one.
 * Keep each `require` with its literal path and export name on one line: the test of the tables
 * finds the screens by searching this source text.
 */
export const desktopRoutes: AppRouteTable = {
  ...sharedRoutes,
  '(auth)/_layout': () => require('@/desktop/shell/DesktopAuthLayout').DesktopAuthLayout,
  '(auth)/login': () => require('@/desktop/sign-in/DesktopLoginScreen').DesktopLoginScreen,
  '(main)/_layout': () => require('@/desktop/shell/DesktopMainLayout').DesktopMainLayout,
  '(main)/agents/[agentId]/index': () =>
    require('@/desktop/agents/detail/DesktopAgentDetailRoute').DesktopAgentDetailRoute,
  '(main)/agents/[agentId]/settings': () =>
    require('@/desktop/agents/editor/DesktopEditAgentScreen').DesktopEditAgentScreen,
  '(main)/agents/index': () =>
    require('@/desktop/agents/list/DesktopAgentsScreen').DesktopAgentsScreen,
  '(main)/agents/new': () =>
    require('@/desktop/agents/editor/DesktopNewAgentScreen').DesktopNewAgentScreen,
  '(main)/chat/[sessionId]/index': () =>
    require('@/desktop/chat/DesktopChatScreen').DesktopChatScreen,
  '(main)/chat/[sessionId]/preview': () =>
    require('@/desktop/chat/preview/DesktopAttachmentPreviewScreen').DesktopAttachmentPreviewScreen,
  '(main)/index': () => require('@/desktop/shell/DesktopHomeRoute').DesktopHomeRoute,
  '(main)/machine-agents': () =>
    require('@/desktop/machines/tools/DesktopMachineAgentsScreen').DesktopMachineAgentsScreen,
  '(main)/machine-sharing': () =>
    require('@/desktop/machines/sharing/DesktopMachineSharingScreen').DesktopMachineSharingScreen,
  '(main)/machine/[machineId]': () =>
    require('@/desktop/machines/detail/DesktopMachineDetailScreen').DesktopMachineDetailScreen,
  '(main)/machines': () => require('@/desktop/machines/DesktopMachinesRoute').DesktopMachinesRoute,
  '(main)/profile': () => require('@/desktop/shell/DesktopSettingsRoute').DesktopSettingsRoute,
  '(main)/room-workspace': () =>
    require('@/desktop/rooms/desktopRoomRoutes').DesktopRoomWorkspaceRoute,
  '(main)/scan': () => require('@/shell/redirects').DesktopScanRetiredRoute,
  '(main)/spaces/agent-add': () =>
    require('@/desktop/rooms/agents/add/DesktopRoomAgentAddScreen').DesktopRoomAgentAddScreen,
  '(main)/spaces/agent-settings': () =>
    require('@/desktop/rooms/desktopRoomRoutes').DesktopRoomAgentChooserRoute,
  '(main)/spaces/agent-settings-mode': () =>
    require('@/desktop/rooms/desktopRoomRoutes').DesktopRoomAgentChooserRoute,
  '(main)/spaces/details': () =>
    require('@/desktop/rooms/desktopRoomRoutes').DesktopRoomDetailsRoute,
  '(main)/spaces/index': () => require('@/desktop/rooms/DesktopSpacesScreen').DesktopSpacesScreen,
  '(main)/spaces/invite': () => require('@/desktop/rooms/desktopRoomRoutes').DesktopRoomInviteRoute,
  '(main)/spaces/manage': () => require('@/desktop/rooms/desktopRoomRoutes').DesktopRoomManageRoute,
  '(main)/spaces/members': () =>
    require('@/desktop/rooms/desktopRoomRoutes').DesktopRoomMembersRoute,
  '(main)/project': () => require('@/desktop/projects/DesktopProjectRoute').DesktopProjectRoute,
  '(main)/voice-chief': () => require('@/shell/redirects').RetiredVoiceRoute,
  // This is the outermost frame. The router puts the layouts of `(auth)` and `(main)` inside it.
  _layout: () => require('@/desktop/shell/DesktopRootLayout').DesktopRootLayout,
  // A different key from `(main)/index`: the context lists them as `./index.tsx` and
  // `./(main)/index.tsx`, so neither replaces the other.
  index: () => require('@/desktop/shell/DesktopIndexRedirect').DesktopIndexRedirect,
};
