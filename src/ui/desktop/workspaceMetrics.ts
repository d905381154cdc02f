import { desktopControlMetrics } from './desktopTokens';

/** Every workspace page has a header bar of this height. */
export const DESKTOP_WORKSPACE_HEADER_HEIGHT = desktopControlMetrics.headerHeight;
export const DESKTOP_WORKSPACE_COMPACT_HEADER_HEIGHT = DESKTOP_WORKSPACE_HEADER_HEIGHT;

const pageColumn = { width: '100%', alignSelf: 'center', paddingHorizontal: 16 } as const;

/** For everything on a page, also its header, so that the title begins where the content begins. */
export const desktopPageColumn = { ...pageColumn, maxWidth: 1072 } as const;
/** The same for a page with a form or a short list. */
export const desktopNarrowColumn = { ...pageColumn, maxWidth: 720 } as const;

/** The greatest width of a conversation's text, also on the page that draws the conversation. */
export const DESKTOP_CHAT_READABLE_WIDTH = 860;
/** The space on each side of the text. */
export const DESKTOP_CHAT_HORIZONTAL_GUTTER = 16;
/** Includes the space on both sides, so that the composer's card is as wide as the text. */
export const DESKTOP_CHAT_COMPOSER_SHELL_WIDTH =
  DESKTOP_CHAT_READABLE_WIDTH + 2 * DESKTOP_CHAT_HORIZONTAL_GUTTER;
export const DESKTOP_CHAT_COMPOSER_BOTTOM_GUTTER = 16;

/** For views below a conversation. They are as wide as the conversation's text. */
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
