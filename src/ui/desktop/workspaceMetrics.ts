import { desktopControlMetrics } from './desktopTokens';

/** Every workspace page has a header bar of this height. */
export const DESKTOP_WORKSPACE_HEADER_HEIGHT = desktopControlMetrics.headerHeight;
/** A small window saves no height at its header. */
export const DESKTOP_WORKSPACE_COMPACT_HEADER_HEIGHT = DESKTOP_WORKSPACE_HEADER_HEIGHT;

/** The widest column of text in a conversation; its page keeps to the same. */
export const DESKTOP_CHAT_READABLE_WIDTH = 860;
/** On either side of that column. */
export const DESKTOP_CHAT_HORIZONTAL_GUTTER = 16;
/** Its card is then as wide as the column above it. */
export const DESKTOP_CHAT_COMPOSER_SHELL_WIDTH =
  DESKTOP_CHAT_READABLE_WIDTH + 2 * DESKTOP_CHAT_HORIZONTAL_GUTTER;
export const DESKTOP_CHAT_COMPOSER_BOTTOM_GUTTER = 16;

/** What stands below a conversation is as wide as its text, and keeps its distance to the edges. */
export const desktopChatFoot = {
  width: '100%',
  maxWidth: DESKTOP_CHAT_COMPOSER_SHELL_WIDTH,
  alignSelf: 'center',
  paddingHorizontal: DESKTOP_CHAT_HORIZONTAL_GUTTER,
} as const;

export const desktopComposerArea = {
  ...desktopChatFoot,
  gap: 8,
  paddingTop: 12,
  paddingBottom: DESKTOP_CHAT_COMPOSER_BOTTOM_GUTTER,
} as const;
