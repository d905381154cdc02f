import { pageText } from '@/chat-page/page/texts';
import { commandParts, type Gap } from '@/model/text/commandParts';
import { escapeHtml } from '@/model/text/escapeHtml';
import { type DrawSign, signOf, visibleCode, visibleName } from '@/model/text/visibleText';

/**
 * The style sheet draws the sign. The character itself stays in the document, so that it is copied too.
 */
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

/** Shows a command in its true order, even if it has letters of a script that runs leftwards. */
const inOrder = (html: string): string => `<span class="in-order">${html}</span>`;

export const commandHtml = (command: unknown): string => inOrder(codeHtml(command));

/**
 * A command that waits for a permission. Each gap is shown as one mark, so that the text behind it
 * stays in sight.
 */
export const questionHtml = (command: string): string =>
  inOrder(
    commandParts(command)
      .map((part) => (typeof part === 'string' ? codeHtml(part) : gapHtml(part)))
      .join(''),
  );
