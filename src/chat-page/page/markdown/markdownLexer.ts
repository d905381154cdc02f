import { Lexer, type Token, type TokenizerThis } from 'marked';
import { escapeWindowsPaths } from '@/chat-page/page/markdown/escapeWindowsPaths';
import { MarkdownTokenizer, TANGLED } from '@/chat-page/page/markdown/markdownTokenizer';
import type { ExtractedMaths } from '@/chat-page/page/markdown/maths';
import { autolinkLocalFileReferencesInMarkdown } from '@/model/message/autolinkLocalFiles';
import { FULL_WIDTH_PUNCTUATION } from '@/model/text/fullWidthPunctuation';

const BARE_ADDRESS = (() => {
  const end = String.raw`\s<${FULL_WIDTH_PUNCTUATION}`;
  // In "http://localhost:3000查看" the address ends before the Chinese text. After a "/", "?" or "#",
  // Chinese text belongs to the address.
  const host = String.raw`[^${end}/?#\u4e00-\u9fff]+(?:[/?#][^${end}]*)?`;
  return new RegExp(String.raw`^(?:(?:https?|ftp)://|www\.)(?:${host}|[^${end}]*)`, 'i');
})();

const LONGEST_PARAGRAPH = 8000;
const DEEPEST_SPAN = 6;
/** A text may have this many open brackets, and one more for every `CHARACTERS_A_BRACKET` characters. */
const SPARE_BRACKETS = 4;
const CHARACTERS_A_BRACKET = 64;

/**
 * Splits a markdown text into tokens. If a block would take too long, its source is shown instead. This
 * depends on the block alone, so an answer looks the same whether it is drawn block by block or whole.
 */
export class BoundedLexer extends Lexer {
  private depth = 0;

  /** `breaks`: each line break of the text is shown. */
  constructor(
    breaks: boolean,
    private readonly rules = new MarkdownTokenizer(),
  ) {
    super({
      gfm: true,
      breaks,
      tokenizer: rules,
      // Finds addresses. If the tokenizer had a `url` rule of its own for this, the converter would
      // search for e-mail addresses in a slow way.
      extensions: { inline: [bareAddress], renderers: {}, childTokens: {} },
    });
  }

  override lex(source: string) {
    this.rules.beginText(source);
    return super.lex(source);
  }

  /** Returns the source as the author wrote it. A subclass that replaces parts of it undoes this here. */
  protected asWritten(source: string): string {
    return source;
  }

  /** Changes the text of a block before it is read. Code blocks never get here. */
  protected prepare(source: string): string {
    return escapeWindowsPaths(source);
  }

  override inlineTokens(source: string, tokens: Token[] = []): Token[] {
    if (this.depth) return this.spanTokens(source, tokens);
    const written = this.asWritten(source);
    if (written.length <= LONGEST_PARAGRAPH && !hasManyOpenBrackets(written)) {
      const text = this.prepare(source);
      const state = { ...this.state };
      this.rules.beginBlock(written);
      try {
        tokens.push(...this.spanTokens(text, []));
        return tokens;
      } catch (error) {
        if (error !== TANGLED) throw error;
        this.depth = 0;
        this.state = state;
      }
    }
    // The renderer shows this token as plain source.
    tokens.push({ type: 'html', block: false, pre: true, raw: source, text: source });
    return tokens;
  }

  private spanTokens(source: string, tokens: Token[]): Token[] {
    if (this.depth > DEEPEST_SPAN) throw TANGLED;
    if (this.depth) this.rules.beginSpan(source);
    this.depth += 1;
    super.inlineTokens(source, tokens);
    this.depth -= 1;
    return tokens;
  }
}

/** The lexer for messages. They may have formulas, and their bare file paths become links. */
export class MarkdownLexer extends BoundedLexer {
  constructor(private readonly maths: ExtractedMaths) {
    super(true);
  }

  protected override asWritten(source: string): string {
    return this.maths.asWritten(source);
  }

  protected override prepare(source: string): string {
    const linked = autolinkLocalFileReferencesInMarkdown(source);
    return super.prepare(this.maths.withoutBreaks(linked));
  }
}

/** Finds a bare address, such as "www.a.example". It ends at a blank or at full-width punctuation. */
function bareAddress(this: TokenizerThis, source: string) {
  const address = !this.lexer.state.inLink && BARE_ADDRESS.exec(source)?.[0];
  return address ? this.lexer.options.tokenizer?.url(address) : undefined;
}

/**
 * Whether too many brackets are open at once. The bracket of a link counts as open until the link's
 * target has ended.
 */
function hasManyOpenBrackets(text: string): boolean {
  const most = SPARE_BRACKETS + text.length / CHARACTERS_A_BRACKET;
  let open = 0;
  for (let index = text.indexOf('['); index >= 0 && index < text.length; index++) {
    const character = text[index];
    if (character === '[') open += 1;
    else if (open && (character === ')' || (character === ']' && text[index + 1] !== '(')))
      open -= 1;
    if (open > most) return true;
  }
  return false;
}
