import { escapeHtml } from '@/chat-page/page/escapeHtml';

let lastNumber = 0;

export function codeBlockHtml(code: string, language = ''): string {
  lastNumber += 1;
  const label = language
    ? `<span class="code-block-lang">${escapeHtml(language)}</span>`
    : '<span></span>';
  const copy = `<button type="button" class="code-block-copy" data-code-id="cb-${lastNumber.toString(36)}">Copy</button>`;
  return (
    `<div class="code-block-wrap" dir="ltr"><div class="code-block-header">${label}${copy}</div>` +
    `<pre><code>${escapeHtml(code)}</code></pre></div>`
  );
}

/** The code behind a Copy button. The block itself holds it, so no button outlives its text. */
export function codeBlockText(copyId: string): string | undefined {
  const button = document.querySelector(`[data-code-id="${CSS.escape(copyId)}"]`);
  return button?.closest('.code-block-wrap')?.querySelector('code')?.textContent ?? undefined;
}
