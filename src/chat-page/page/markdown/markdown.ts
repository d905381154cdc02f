import { Parser } from 'marked';
import { normalizeMalformedCodeFences } from '@/chat-page/page/markdown/codeFences';
import { MarkdownLexer } from '@/chat-page/page/markdown/markdownLexer';
import { MarkdownRenderer } from '@/chat-page/page/markdown/markdownRenderer';
import { extractMathExpressions } from '@/chat-page/page/markdown/maths';
import { recordMetric } from '@/chat-page/page/metrics';
import { escapeHtml } from '@/model/text/escapeHtml';

/** Returns safe HTML for any markdown text. Never throws. `growing`: whether more text will follow. */
export function renderMarkdown(content: string, { growing = false } = {}): string {
  const began = performance.now();
  try {
    const maths = extractMathExpressions(normalizeMalformedCodeFences(content, growing));
    const tokens = new MarkdownLexer(maths).lex(maths.markdown);
    return Parser.parse(tokens, { renderer: new MarkdownRenderer(maths) });
  } catch {
    return `<p class="md-source">${escapeHtml(content)}</p>`;
  } finally {
    recordMetric('markdown.parse', performance.now() - began);
  }
}
