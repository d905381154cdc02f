import { expect, it } from 'vitest';
import { messageHtml } from '@/chat-page/page/message/messageHtml';
import { costlyAnswers, prose } from '@/chat-page/recorded/costly';
import { formatSessionPreviewForDisplay } from '@/model/message/messagePreview';

/**
 * Without layout, dense markup takes up to 25 times as long as prose; a search gone wrong takes
 * hundreds. The aim for the whole page is eight times, which `npm run bench chatPage` measures.
 */
const MOST_TIMES_PROSE = 60;

const draw = (content: string) =>
  messageHtml({ id: 'a', role: 'agent', content, ts: 0, ephemeralFailure: false });

/** By the processor's time, which a busy machine does not stretch much. */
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
  // The sign has the whole text searched for maths.
  expectQuick(() => draw(`${text}\n\n$`));
});

it.each([
  ['a list', formatSessionPreviewForDisplay],
  [
    "a worker's card",
    (text: string) => draw(`[进展更新 · a](vantorel://session/sess_worker_1) ${text}`),
  ],
])('previews open brackets in %s as fast', (_, preview) => {
  expectQuick(() => preview('[a'.repeat(50_000)));
});
