/** The frame around the screens, and the places that have no screen of their own yet. */
export const zhShell = {
  root_tab_unread: '{{count}} 条未读',
  open_elsewhere_title: 'Vantorel已在另一个标签页中打开',
  open_elsewhere_body: '同一时间只能在一个标签页中使用。关闭另一个标签页后，这里会自动继续。',
  bare_projects: '当前版本还不能显示项目列表。',
  bare_rooms: '当前版本还不能显示群聊列表。',
  bare_agents: '当前版本还不能显示智能体列表。',
  bare_settings: '当前版本还没有其他设置。',
  bare_project_title: '项目',
  bare_project: '当前版本还不能显示项目中的对话。',
  bare_chat_title: '对话',
  bare_chat: '当前版本还不能显示这个对话。',
  bare_room_join: '当前版本还不能加入群聊。',
  bare_machine_invite: '当前版本还不能接受共享的机器。',
  bare_room_title: '群聊',
  bare_room: '当前版本还不能显示这个群聊。',
} as const;
