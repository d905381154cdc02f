/** The conversation in a room. */
export const roomChat = {
  // The screen
  spaces_title_with_count: '{{name}}（{{count}}）',
  spaces_details_accessibility: '群聊详情',
  spaces_unavailable_title: '这个群聊不可用',
  spaces_unavailable_body: '你可能没有访问权限，或者群聊不存在、已被删除。',
  spaces_no_permission: '你没有权限访问这个群聊',
  room_workspace_group_tab: '群聊',
  room_workspace_agent_placeholder: '给 {{agent}} 下达内部指令…',
  room_workspace_choose_agent: '选择你的一个智能体，打开仅你可见的私人对话。',
  room_workspace_no_agents: '你在这个群聊里还没有智能体',
  room_workspace_private_visible: '仅你可见',

  // Messages
  spaces_message_deleted: '这条消息已删除',
  spaces_message_ai_generated: '由 AI 生成',
  spaces_message_ai_sent: '由 AI 发送',
  spaces_me: '我',
  spaces_load_earlier: '加载更早的消息',

  // Writing
  spaces_message_placeholder: '发送群聊消息…',
  spaces_mention_title: '选择成员',
  spaces_mention_member: '@{{name}}',
  spaces_mention_search: '搜索成员或智能体',
  spaces_mention_empty: '没有找到成员或智能体',
  spaces_send_to_agent_title: '发给你的 Agent',
  spaces_send_to_your_agent: '发送给你的 Agent：',
  spaces_send_failed: '发送失败，请重试。',
  spaces_sent_before: '之前的消息其实已经发出。如果这条也要发送，请再按一次发送。',
  spaces_offline_draft_notice: '当前离线，草稿已保存在此设备，联网后再发送',

  // Attachments
  spaces_attach_file: '添加私密附件',
  spaces_attachment_download: '下载附件 {{name}}',
  spaces_attachment_download_failed: '下载失败，点按重试。',
  spaces_attachment_preview_failed: '图片加载失败，点按重试。',
  spaces_attachment_preview: '查看图片 {{name}}',
  spaces_attachment_expired: '附件已过期',
  spaces_open_attachment: '打开附件 {{name}}',
  spaces_image_expired: '图片已过期',
  spaces_video_preview: '播放视频 {{name}}',
  spaces_video_preview_failed: '视频加载失败，请稍后重试。',

  // What the room itself says
  spaces_system_member_joined: '{{name}} 已加入群聊。',
  spaces_system_member_left: '{{name}} 已退出群聊。',
  spaces_system_member_removed: '{{name}} 已被移出群聊。',
  spaces_system_agent_joined_auto: '{{name}} 已加入群聊，将自动跟进群消息。',
  spaces_system_agent_joined_mention: '{{name}} 已加入群聊，仅在被 @ 时响应。',
  spaces_system_agent_joined_paused: '{{name}} 已加入群聊，当前已暂停工作。',
  spaces_system_agent_mode_auto: '{{name}} 已改为自动跟进群消息。',
  spaces_system_agent_mode_mention: '{{name}} 已改为仅在被 @ 时响应。',
  spaces_system_agent_mode_paused: '{{name}} 已改为暂停工作。',
  spaces_system_agent_paused: '{{name}} 已暂停工作：{{reason}}',
  spaces_system_agent_unavailable_offline: '{{name}} 所在机器不在线，暂时无法回复这条消息。',
  spaces_system_agent_unavailable_paused: '{{name}} 已暂停工作，不会回复这条消息。',
  spaces_system_agent_unavailable_recovering: '{{name}} 正在恢复中，暂时无法回复这条消息。',
  spaces_system_agent_unavailable: '{{name}} 暂时无法回复这条消息。',
  spaces_system_room_renamed: '{{name}} 将群聊名称改为“{{roomName}}”。',

  // A room that can only be read
  spaces_archived_title: '群聊已解散',
  spaces_archived_history_hint: '历史记录仍可查看，但不能继续发言。',
  spaces_archived_readonly: '这个群聊已经解散，历史记录仍可查看，但不能继续发言。',
  spaces_left_title: '你已退出群聊',
  spaces_left_history_hint: '退出前的聊天记录仍可查看，但你不会再收到新消息。',
  spaces_left_readonly: '你已退出群聊，不能发送或查看新消息。',
  spaces_removed_title: '你已被移出群聊',
  spaces_removed_history_hint: '移出前的聊天记录仍可查看，但你不会再收到新消息。',
  spaces_removed_readonly: '你已被移出群聊，不能发送或查看新消息。',
  spaces_public_readonly: '公开只读群聊 · 加入后可以发言',
} as const;
