/** In a narrower workspace, a conversation does not fit beside its files. */
export const DESKTOP_CHAT_NARROW_BREAKPOINT = 900;

export interface DesktopChatLayout {
  mode: 'wide' | 'narrow';
  showConversation: boolean;
  showContext: boolean;
}

/** The context is the panel with the chat's files. */
export function resolveDesktopChatLayout(workspace: {
  width: number;
  contextOpen: boolean;
}): DesktopChatLayout {
  const { width, contextOpen } = workspace;
  const isWide = width >= DESKTOP_CHAT_NARROW_BREAKPOINT;
  return {
    mode: isWide ? 'wide' : 'narrow',
    showConversation: isWide || !contextOpen,
    showContext: contextOpen,
  };
}
