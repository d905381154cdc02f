import { pageText } from '@/chat-page/page/texts';
import { commandParts, type Gap } from '@/model/text/commandParts';
import { escapeHtml } from '@/model/text/escapeHtml';
import { type DrawSign, signOf, visibleCode, visibleName } from '@/model/text/visibleText';

/**
 * An invisible character in a name or a command could deceive the reader, so its code is shown, such as
 * "[U+202E]". The style sheet draws this sign. The character itself stays in the document, so that it is
 * copied too.
 */
const signHtml: DrawSign = (character) =>
  `<span class="unseen" data-sign="${signOf(character)}"><em>${character}</em></span>`;

const GAPS = { lines: 'gapLines', blanks: 'gapBlanks' } as const;

const gapHtml = ({ kind, count, text }: Gap): string =>
  `<span class="unseen gap" data-sign="[${escapeHtml(pageText(GAPS[kind], { count }))}]"><em>${text}</em></span>`;

export const codeHtml = (code: unknown): string => visibleCode(escapeHtml(code), signHtml);

export const nameHtml = (name: unknown): string => visibleName(escapeHtml(name), signHtml);

/** Like `nameHtml`, for a name that is already HTML. */
export const labelHtml = (html: string): string =>
  html.replace(/<[^>]*>|[^<]+/g, (part) =>
    part.startsWith('<') ? part : visibleName(part, signHtml),
  );

/**
 * Shows a command in the order in which it is run, even if it has letters of a script that is written from
 * right to left.
 */
const inOrder = (html: string): string => `<span class="in-order">${html}</span>`;

export const commandHtml = (command: unknown): string => inOrder(codeHtml(command));

/**
 * A command that waits for a permission. Many line breaks or blanks in a row could push the rest of the
 * command out of sight, so one sign with their number is shown instead.
 */
export const questionHtml = (command: string): string =>
  inOrder(
    commandParts(command)
      .map((part) => (typeof part === 'string' ? codeHtml(part) : gapHtml(part)))
      .join(''),
  );
