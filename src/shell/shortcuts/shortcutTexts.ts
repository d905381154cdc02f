/** The texts of the two keyboard sheets, which are the same in every language. */
export const shortcutTexts = {
  title: '快捷键',
  rows: [
    { keys: 'Esc', description: '返回 / 关闭当前预览、详情、弹窗或抽屉' },
    { keys: '⌘/Ctrl + Enter', description: '发送消息（不改变普通 Enter 换行）' },
    { keys: '⌘/Ctrl + K', description: '快速打开会话 / 机器 / 项目入口' },
    { keys: '⌘/Ctrl + /', description: '打开快捷键说明' },
    { keys: 'J / K 或 ↑ / ↓', description: '在会话列表或文件列表中上下移动' },
    { keys: '⌘/Ctrl + R', description: '刷新当前会话 / 同步' },
    { keys: '⌘/Ctrl + Shift + C', description: '复制选中文本；无选中文本时复制当前最新消息' },
  ],
} as const;

export const quickSwitcherTexts = {
  title: '快速切换',
  placeholder: '搜索会话、项目、机器',
  noMatch: '没有匹配结果',
  project: 'Project',
  machineOnline: 'Machine · Online',
  machineOffline: 'Machine · Offline',
} as const;
