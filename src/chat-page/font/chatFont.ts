export const chatFontSizes = ['small', 'medium', 'large'] as const;
export type ChatFontSize = (typeof chatFontSizes)[number];

export function normalizeChatFontSize(value: unknown): ChatFontSize {
  return value === 'small' || value === 'large' ? value : 'medium';
}

interface TextSize {
  fontSize: number;
  lineHeight: number;
}

export interface ChatTypography {
  /** Message text. */
  body: TextSize;
  author: TextSize;
  system: TextSize;
}

const text = (fontSize: number, lineHeight: number): TextSize => ({ fontSize, lineHeight });

export const chatTypography: Record<ChatFontSize, ChatTypography> = {
  small: { body: text(15, 22), author: text(13, 19), system: text(14, 20) },
  medium: { body: text(17, 25), author: text(13, 19), system: text(14, 20) },
  large: { body: text(19, 28), author: text(15, 22), system: text(16, 23) },
};

export const desktopChatTypography: Record<ChatFontSize, ChatTypography> = {
  small: { body: text(13, 20), author: text(12, 17), system: text(12, 18) },
  medium: { body: text(14, 21), author: text(12, 17), system: text(12, 18) },
  large: { body: text(16, 24), author: text(13, 19), system: text(13, 19) },
};

/** In a browser with a mouse, a guest's room has the smaller text sizes of the desktop. */
export function usesDesktopScopedRoomTypography(platform: string, finePointer: boolean): boolean {
  return platform === 'web' && finePointer;
}

const MARKDOWN = ['.md', '.bubble-user .md', '.bubble-agent .md'];
const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];

/** The conversation page's text sizes. This style comes after the page's own sheet and overrides it. */
export function chatFontCss(size: ChatFontSize, fontScale = 1, prefix = '', desktop = false) {
  const { fontSize, lineHeight } = (desktop ? desktopChatTypography : chatTypography)[size].body;
  const scale = Number.isFinite(fontScale) && fontScale > 0 ? fontScale : 1;
  const rule = (selectors: string[], font: string, line: string) =>
    `${selectors.map((selector) => prefix + selector).join(',')}{font-size:${font};line-height:${line}}`;
  const inMarkdown = (tags: string[]) =>
    MARKDOWN.flatMap((container) => tags.map((tag) => `${container} ${tag}`));
  const agentHeadings = ['1.25em', '1.12em', '1.06em', '1em', '1em', '1em'].map((font, level) =>
    rule([`.bubble-agent .md ${HEADINGS[level]}`], font, '1.45'),
  );
  return [
    rule(['.bubble-user', ...MARKDOWN], `${fontSize * scale}px`, `${lineHeight * scale}px`),
    rule(inMarkdown(HEADINGS), '1.1em', '1.4'),
    agentHeadings.join(''),
    rule(inMarkdown(['table', 'pre', 'code']), '0.9em', '1.5'),
  ].join('\n');
}
