/** If the workspace is narrower than this, the conversation and its files do not fit beside each other. */
export const DESKTOP_CHAT_NARROW_BREAKPOINT = 900;

export interface DesktopChatLayout {
  mode: 'wide' | 'narrow';
  showConversation: boolean;
  showContext: boolean;
}

/** Decides what is shown of the conversation and of the context, which is the panel with the chat's files. */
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
