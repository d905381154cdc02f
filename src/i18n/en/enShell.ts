/** The frame around the screens, and the places that have no screen of their own yet. */
export const enShell = {
  root_tab_unread: '{{count}} unread',
  open_elsewhere_title: 'Vantorel is open in another tab',
  open_elsewhere_body:
    'It can run in only one tab at a time. Close the other tab to continue here.',
  bare_projects: 'This version cannot list your projects yet.',
  bare_rooms: 'This version cannot list your group chats yet.',
  bare_agents: 'This version cannot list your Agents yet.',
  bare_settings: 'This version has no other settings yet.',
  bare_project_title: 'Project',
  bare_project: 'This version cannot list the conversations of a project yet.',
  bare_chat_title: 'Conversation',
  bare_chat: 'This version cannot show this conversation yet.',
  bare_room_join: 'This version cannot join a group chat yet.',
  bare_machine_invite: 'This version cannot accept a shared machine yet.',
  bare_room_title: 'Group chat',
  bare_room: 'This version cannot show this group chat yet.',
} as const;
