import { expect, it } from 'vitest';
import { toolCallToWeb } from '@/chat-page/chatMsgToWeb';
import { messageHtml } from '@/chat-page/page/message/messageHtml';
import { costlyAnswers, prose } from '@/chat-page/recorded/costly';
import { resolveResourcePath } from '@/model/message/localResource';
import { extractPayloadText, isSystemControlPayload } from '@/model/message/messagePayload';
import { extractPreviewText, formatSessionPreviewForDisplay } from '@/model/message/messagePreview';
import { getProjectDirName } from '@/model/project/projectGroups';

/**
 * Dense markup takes up to 25 times as long as prose, and a search that begins again and again hundreds
 * of times as long. The limit lies between the two. `npm run bench chatPage` measures the whole page
 * with its layout.
 */
const MOST_TIMES_PROSE = 60;

const draw = (content: string) =>
  messageHtml({ id: 'a', role: 'agent', content, ts: 0, ephemeralFailure: false });

/** The processor time that the work takes. Other programs on the computer hardly change it. */
function time(work: () => unknown): number {
  const began = process.cpuUsage();
  work();
  const { user, system } = process.cpuUsage(began);
  return user + system;
}

function expectQuick(work: () => unknown): void {
  const proseTime = Math.min(...[1, 2, 3].map(() => time(() => draw(prose))));
  let times = Number.POSITIVE_INFINITY;
  for (let attempt = 0; attempt < 5 && times >= MOST_TIMES_PROSE; attempt++) {
    times = time(work) / Math.max(proseTime, 2000);
  }
  expect(times).toBeLessThan(MOST_TIMES_PROSE);
}

it.each(costlyAnswers)('draws %s about as fast as prose', (_, text) => {
  // Because of the dollar sign, the whole text is searched for maths.
  expectQuick(() => draw(`${text}\n\n$`));
});

it.each([
  ['a list', formatSessionPreviewForDisplay],
  [
    "a worker's card",
    (text: string) => draw(`[进展更新 · a](vantorel://session/sess_worker_1) ${text}`),
  ],
])('previews many open brackets in %s about as fast as prose', (_, preview) => {
  expectQuick(() => preview('[a'.repeat(50_000)));
});

const filled = (size: number, piece: string) => piece.repeat(Math.ceil(size / piece.length));

/**
 * A text of ten times the length should take ten times as long. It takes a hundred times as long if a
 * search begins again at each character.
 */
const MOST_TIMES_SMALLER = 40;
/** Shorter times can't be compared. */
const LEAST_MICROSECONDS = 5000;

it.each<[string, (text: string) => unknown, (size: number) => string]>([
  ['quotes within quotes', draw, (size) => filled(size, `${'>'.repeat(800)}a\nb\n\n`)],
  ['lists within lists', draw, (size) => filled(size, `${'- '.repeat(800)}a\nb\n\n`)],
  ['a list as deep as it is long', draw, (size) => `${filled(size, '- ')}a\nb`],
  [
    'links to one long address',
    draw,
    (s) => `[r]: /${filled(s / 2, 'a')}\n\n${filled(s / 2, '[r]\n\n')}`,
  ],
  ['a table of tiny cells', draw, (size) => `a|b\n-|-\n${filled(size, 'a|b\n')}`],
  ['rows below an item of a list', draw, (size) => `- ${filled(size, 'a|b\n-|-\n')}`],
  ['blanks in a sentence', draw, (size) => `a${filled(size, ' ')}b $x$`],
  ['dollar signs', draw, (size) => `a${filled(size, '$')}b`],
  ['backticks', draw, (size) => filled(size, '`` a ')],
  ['open tags', draw, (size) => filled(size, '<a ')],
  ['open fences', draw, (size) => filled(size, '```a\n')],
  ['open fences in a list', draw, (size) => filled(size, '- ```\n')],
  ['open fences before headings', draw, (size) => filled(size, '```md\na\n\n# b\n')],
  ['blanks after a directive', extractPayloadText, (s) => `::git-commit{}\n${filled(s, ' ')}b`],
  [
    'line breaks after a directive',
    extractPayloadText,
    (s) => `::git-push{}\nb${filled(s, '\n')}b`,
  ],
  ['open control texts', isSystemControlPayload, (size) => filled(size, '<environment_context>')],
  [
    'open project instructions in a result',
    (result) => toolCallToWeb({ name: 'read', result }),
    (size) => `# AGENTS.md instructions for a${filled(size, '<INSTRUCTIONS>')}`,
  ],
  ['open images in a preview', extractPreviewText, (size) => filled(size, '![a](<b')],
  ['slashes in a link', (href) => resolveResourcePath('a', href), (s) => `a${filled(s, '/')}b`],
  ["slashes in a project's path", getProjectDirName, (size) => `a${filled(size, '/')}b`],
])('reads %s in proportion to their length', (_, read, make) => {
  const [small, large] = [make(10_000), make(100_000)];
  let times = Number.POSITIVE_INFINITY;
  for (let attempt = 0; attempt < 5 && times >= MOST_TIMES_SMALLER; attempt++) {
    times =
      time(() => read(large)) /
      Math.max(
        time(() => read(small)),
        LEAST_MICROSECONDS,
      );
  }
  expect(times).toBeLessThan(MOST_TIMES_SMALLER);
});
