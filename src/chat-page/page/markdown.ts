import { Lexer, Parser, type Token } from 'marked';
import { normalizeMalformedCodeFences } from '@/chat-page/page/codeFences';
import { escapeHtml } from '@/chat-page/page/escapeHtml';
import { MarkdownRenderer } from '@/chat-page/page/markdownRenderer';
import { extractMathExpressions } from '@/chat-page/page/maths';
import { recordMetric } from '@/chat-page/page/metrics';
import { autolinkLocalFileReferencesInMarkdown } from '@/model/autolinkLocalFiles';

/** A formula on a line of its own needs no line breaks around it. */
const BREAKS_AROUND_DISPLAY_MATHS = /\n(?= *VTMATHBLOCKTOKEN)|(?<=VTMATHBLOCKTOKEN\d+END) *\n/g;

/** Links bare file paths once the blocks are known, so that code of no kind is touched. */
class FileLinkingLexer extends Lexer {
  private depth = 0;

  override inlineTokens(source: string, tokens?: Token[]): Token[] {
    const text = this.depth
      ? source
      : autolinkLocalFileReferencesInMarkdown(source).replace(BREAKS_AROUND_DISPLAY_MATHS, ' ');
    this.depth += 1;
    const result = super.inlineTokens(text, tokens);
    this.depth -= 1;
    return result;
  }
}

/** Safe HTML for whatever a person or a model wrote; never fails. `growing`: more text will follow. */
export function renderMarkdown(content: string, { growing = false } = {}): string {
  const began = performance.now();
  try {
    const maths = extractMathExpressions(normalizeMalformedCodeFences(content, growing));
    const tokens = new FileLinkingLexer({ gfm: true, breaks: true }).lex(maths.markdown);
    return Parser.parse(tokens, { renderer: new MarkdownRenderer(maths) });
  } catch {
    return `<p class="md-source">${escapeHtml(content)}</p>`;
  } finally {
    recordMetric('markdown.parse', performance.now() - began);
  }
}
