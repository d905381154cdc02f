/*
 * Maps the paths of the phone app to its screens, on top of the shared routes. The route context
 * calls an entry once, at the first lookup of its path, and keeps the result, so importing this
 * table loads none of these screens. The compiler checks that the root tabs are there, but not
 * that a required file or export exists; the test of the tables does that.
 */
import { type AppRouteTable, sharedRoutes } from '@/routeTables/shared';

/**
 * A new page under `(main)/spaces/` must also be added to `ROOM_PAGES`, or the test that compares
 * the two fails. The group isn't part of the address, so `(main)/spaces/invite` is opened as
 * `/spaces/invite`, which also has the form of the shared route `spaces/[roomId]`.
 */
export const phoneRoutes: AppRouteTable = {
  ...sharedRoutes,
  '(auth)/_layout': () => require('@/shell/AuthLayout').AuthLayout,
  '(auth)/login': () => require('@/sign-in/LoginScreen').LoginScreen,
  '(main)/_layout': () => require('@/shell/MainLayout').MainLayout,
  '(main)/agents/[agentId]/index': () =>
    require('@/agents/detail/AgentDetailScreen').AgentDetailScreen,
  '(main)/agents/[agentId]/settings': () =>
    require('@/agents/editor/AgentSettingsScreen').AgentSettingsScreen,
  '(main)/agents/index': () => require('@/agents/list/AgentsScreen').AgentsScreen,
  '(main)/agents/new': () => require('@/agents/editor/NewAgentScreen').NewAgentScreen,
  '(main)/chat/[sessionId]/index': () => require('@/chat/ChatScreen').ChatScreen,
  '(main)/chat/[sessionId]/preview': () =>
    require('@/files/preview/attachment/ChatAttachmentPreviewScreen').ChatAttachmentPreviewScreen,
  '(main)/index': () => require('@/projects/list/HomeScreen').HomeScreen,
  '(main)/machine-agents': () =>
    require('@/machines/tools/MachineAgentsScreen').MachineAgentsScreen,
  '(main)/machine-sharing': () =>
    require('@/machines/sharing/MachineSharingScreen').MachineSharingScreen,
  '(main)/machine/[machineId]': () =>
    require('@/machines/detail/MachineDetailScreen').MachineDetailScreen,
  '(main)/machines': () => require('@/machines/list/MachinesScreen').MachinesScreen,
  '(main)/profile': () => require('@/settings/ProfileScreen').ProfileScreen,
  '(main)/project': () => require('@/projects/page/ProjectScreen').ProjectScreen,
  '(main)/room-workspace': () =>
    require('@/rooms/workspace/NativeRoomWorkspaceRoute').NativeRoomWorkspaceRoute,
  '(main)/scan': () => require('@/scan/ScanScreen').ScanScreen,
  '(main)/spaces/agent-add': () =>
    require('@/rooms/agents/add/AddRoomAgentScreen').AddRoomAgentScreen,
  '(main)/spaces/agent-settings': () =>
    require('@/rooms/agents/choose/RoomAgentSettingsScreen').RoomAgentSettingsScreen,
  '(main)/spaces/agent-settings-mode': () =>
    require('@/rooms/agents/choose/RoomAgentSettingsScreen').RoomAgentSettingsScreen,
  '(main)/spaces/details': () => require('@/rooms/settings/roomSettingsRoutes').RoomDetailsRoute,
  '(main)/spaces/index': () => require('@/rooms/list/SpacesScreen').SpacesScreen,
  '(main)/spaces/invite': () => require('@/rooms/settings/roomSettingsRoutes').RoomInviteRoute,
  '(main)/spaces/manage': () => require('@/rooms/settings/roomSettingsRoutes').RoomManageRoute,
  '(main)/spaces/members': () => require('@/rooms/settings/roomSettingsRoutes').RoomMembersRoute,
  '(main)/voice-chief': () => require('@/voice/call/screen/VoiceChiefRoute').VoiceChiefRoute,
  // The key has no group, so this frame surrounds both the `(auth)` and the `(main)` routes, each
  // of which adds a layout of its own.
  _layout: () => require('@/shell/PhoneRootLayout').PhoneRootLayout,
  index: () => require('@/shell/IndexRedirect').IndexRedirect,
};
