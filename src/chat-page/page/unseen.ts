import { escapeHtml } from '@/model/text/escapeHtml';
import { type DrawSign, signOf, visibleCode, visibleName } from '@/model/text/visibleText';

/** The style sheet draws the sign. The character stays, in a line of its own, for whoever copies it. */
const signHtml: DrawSign = (character) =>
  `<span class="unseen" data-sign="${signOf(character)}"><em>${character}</em></span>`;

export const codeHtml = (code: unknown): string => visibleCode(escapeHtml(code), signHtml);

export const nameHtml = (name: unknown): string => visibleName(escapeHtml(name), signHtml);

/**
 * A command that runs, or would. It reads in its true order, also where it holds letters that run
 * leftwards.
 */
export const commandHtml = (command: unknown): string =>
  `<span class="in-order">${codeHtml(command)}</span>`;

/** The same for a label that is HTML already. */
export const labelHtml = (html: string): string =>
  html.replace(/<[^>]*>|[^<]+/g, (part) =>
    part.startsWith('<') ? part : visibleName(part, signHtml),
  );
