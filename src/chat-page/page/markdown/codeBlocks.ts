import { codeHtml } from '@/chat-page/page/invisibleCharacters';
import { escapeHtml } from '@/model/text/escapeHtml';
import { withoutColours } from '@/model/text/terminalText';

const LINE = /[^\n]+\n?/g;
/** Lines with fewer characters than this fit on every screen. */
const SHORT_LINE = 24;
const DEEPEST_INDENT = 16;
/**
 * How much further the rest of a wrapped line is indented. An odd number doesn't look like a next level.
 */
const HANG = 3;

let lastNumber = 0;

export function codeBlockHtml(code: string, language = ''): string {
  lastNumber += 1;
  const label = language
    ? `<span class="code-block-lang">${escapeHtml(language)}</span>`
    : '<span></span>';
  const shown = withoutColours(code);
  // The button copies the code with its terminal colours.
  const written = shown === code ? '' : ` data-written="${escapeHtml(code)}"`;
  const copy = `<button type="button" class="code-block-copy" data-code-id="cb-${lastNumber.toString(36)}"${written}>Copy</button>`;
  return (
    `<div class="code-block-wrap" dir="ltr"><div class="code-block-header">${label}${copy}</div>` +
    `<pre><code translate="no">${shown.replace(LINE, lineHtml)}</code></pre></div>`
  );
}

/**
 * Indents the rest of a wrapped line a little further than its beginning, to keep the shape of the code.
 */
function lineHtml(line: string): string {
  if (line.length < SHORT_LINE) return codeHtml(line);
  const indent = line.replaceAll('\t', '  ').search(/[^ ]|$/);
  return `<span class="code-line" style="--hang:${Math.min(indent, DEEPEST_INDENT) + HANG}ch">${codeHtml(line)}</span>`;
}

/** The code that a Copy button copies, read from the code block in the document. */
export function codeBlockText(copyId: string): string | undefined {
  const button = document.querySelector<HTMLElement>(`[data-code-id="${CSS.escape(copyId)}"]`);
  const shown = button?.closest('.code-block-wrap')?.querySelector('code')?.textContent;
  return button?.dataset.written ?? shown ?? undefined;
}
