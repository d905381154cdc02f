import { pageText } from '@/chat-page/page/texts';
import { commandParts, type Gap } from '@/model/text/commandParts';
import { escapeHtml } from '@/model/text/escapeHtml';
import { type DrawSign, signOf, visibleCode, visibleName } from '@/model/text/visibleText';

/** The style sheet draws the sign. The character stays, in a line of its own, for whoever copies it. */
const signHtml: DrawSign = (character) =>
  `<span class="unseen" data-sign="${signOf(character)}"><em>${character}</em></span>`;

const GAPS = { lines: 'gapLines', blanks: 'gapBlanks' } as const;

const gapHtml = ({ kind, count, text }: Gap): string =>
  `<span class="unseen gap" data-sign="[${escapeHtml(pageText(GAPS[kind], { count }))}]"><em>${text}</em></span>`;

export const codeHtml = (code: unknown): string => visibleCode(escapeHtml(code), signHtml);

export const nameHtml = (name: unknown): string => visibleName(escapeHtml(name), signHtml);

/** A name that is HTML already. */
export const labelHtml = (html: string): string =>
  html.replace(/<[^>]*>|[^<]+/g, (part) =>
    part.startsWith('<') ? part : visibleName(part, signHtml),
  );

/** What runs, or would, reads in its true order, also where it holds letters that run leftwards. */
const inOrder = (html: string): string => `<span class="in-order">${html}</span>`;

export const commandHtml = (command: unknown): string => inOrder(codeHtml(command));

/** A command that waits for a permission: each gap is one mark, and what follows stays in sight. */
export const questionHtml = (command: string): string =>
  inOrder(
    commandParts(command)
      .map((part) => (typeof part === 'string' ? codeHtml(part) : gapHtml(part)))
      .join(''),
  );
