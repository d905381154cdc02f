/** Short words and notices that screens of several features share, outside the catalog's tables. */
export const zhShared = {
  error: '出错了',
  stop: '停止',
  remove: '移除',
  machine: '未命名机器',
  reply_thought: '已深度思考',
  no_messages: '暂无可复制的消息',
  approval_pending_title: '等待你确认',
  worker_session_unavailable: '无法打开这个 Agent 对话',
} as const;
