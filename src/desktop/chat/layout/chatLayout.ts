/** In a narrower workspace there is no room for a conversation beside its files. */
export const DESKTOP_CHAT_NARROW_BREAKPOINT = 900;

export interface DesktopChatLayout {
  mode: 'wide' | 'narrow';
  showConversation: boolean;
  showContext: boolean;
}

/** The context, a chat's files, comes beside the conversation or in its place. */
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
