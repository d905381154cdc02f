import { createRequire } from 'node:module';
import { describe, expect, it } from 'vitest';
import { renderMarkdown } from '@/chat-page/page/markdown/markdown';

interface Example {
  markdown: string;
  html: string;
  section: string;
  number: number;
}

const examples: Example[] = createRequire(import.meta.url)('commonmark-spec').tests;

/** The examples draw a tab as an arrow. */
const withTabs = (text: string) => text.replaceAll('→', '\t');

const DIFFERENT_ON_PURPOSE = new Set([
  // Named entities are left to the browser, and stay as written in a link's target.
  ...[25, 28, 30, 32, 33, 503],
  // Typed HTML inside a broken link.
  ...[201, 494],
  // Bare addresses are links in GitHub's flavour.
  ...[602, 608, 611, 612],
  // "5*6*78" is a product.
  356,
]);

/**
 * Whether the page draws the example as CommonMark does. The page shows typed HTML as text, and reads "\["
 * and "\(" as the beginning of a formula.
 */
function applies({ markdown, section, number }: Example): boolean {
  const outsideTargets = markdown.replace(/\(<.*?>|: *<.*?>/g, '');
  return (
    !DIFFERENT_ON_PURPOSE.has(number) &&
    !section.includes('HTML') &&
    !/<[a-z/!?][^:@>]*>|\\[[(]/i.test(outsideTargets)
  );
}

/** Structure, text and link targets, without what the page adds or leaves out on purpose. */
function essence(html: string): string {
  return html
    .replace(/<div class="code-block-wrap".*?<\/div>(<pre>[\s\S]*?<\/pre>)<\/div>/g, '$1')
    .replace(/<span class="code-line"[^>]*>([^<]*)<\/span>/g, '$1')
    .replace(/<a class="inline-resource-code"[^>]*>(.*?)<\/a>/g, '$1')
    .replace(/<button[^>]* data-resource-path=("[^"]*")>[^<]*<\/button>/g, '<img src=$1>')
    .replace(/ (?:dir|class|target|rel|title|alt|translate)="[^"]*"/g, '')
    .replace(/(?<= (?:href|src)=")[^"]*/g, (target) => decodeURI(target).replaceAll('"', '&quot;'))
    .replace(/ \/>/g, '>')
    .replace(/<br>\n?/g, '\n')
    .replaceAll('&#39;', "'")
    .replace(/\n<\/code><\/pre>/g, '</code></pre>')
    .replace(/\s*(<\/?(?:p|h\d|ul|ol|li|blockquote|pre|hr)\b[^>]*>)\s*/g, '$1');
}

describe('the CommonMark examples', () => {
  const sections = new Set(examples.filter(applies).map(({ section }) => section));

  it.each([...sections])('%s', (name) => {
    for (const example of examples) {
      if (example.section !== name || !applies(example)) continue;
      const html = renderMarkdown(withTabs(example.markdown));
      expect.soft(essence(html), `example ${example.number}`).toBe(essence(withTabs(example.html)));
    }
  });
});
