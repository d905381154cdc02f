/** Chat font size, and moving through the images of a conversation. */
export const zhChatPreferences = {
  image_gallery_previous: '上一张图片',
  image_gallery_next: '下一张图片',
  image_gallery_position: '第 {{current}} 张，共 {{total}} 张',
  chat_font_size: '聊天字号',
  chat_font_small: '小',
  chat_font_medium: '中（默认）',
  chat_font_large: '大',
  chat_font_preview_event: '助手已加入群聊。',
  chat_font_preview_question: '看看今天的进展。',
  chat_font_preview_author: 'AI 助手',
  chat_font_preview_answer: '今天的进展已经整理好了。选择舒适的字号，每条消息都会更好读。',
  chat_font_scope: '仅调整聊天消息和输入文字，跟随系统大字设置；仅在当前设备保存。',
  chat_font_save_failed: '字号已生效，但保存失败。请重新点选重试。',
  desktop_chat_font_scope: '仅调整桌面聊天正文；输入框、导航和工具栏字号保持不变。',
} as const;
