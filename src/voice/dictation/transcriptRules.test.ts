import { expect, test } from 'vitest';
import {
  appendVoiceTranscript,
  finalizeVoiceDraft,
  mergeVoiceTranscriptIntoDraft,
  voiceMeterToLevel,
  wordsBehind,
} from './transcriptRules';

test.each([
  ['你好', '世界', '你好世界'],
  ['', ' x\u3000', 'x'],
  ['a\r\nb\r\n', '', 'a\nb'],
])('joins %j and %j to %j', (committed, interim, joined) => {
  expect(appendVoiceTranscript(committed, interim)).toBe(joined);
});

test.each([
  ['', '  hi ', 'hi'],
  ['  ', 'x', 'x'],
  [' abc ', ' ', ' abc '],
  ['abc', 'x', 'abc\nx'],
  ['abc\n', 'x', 'abc\nx'],
  ['甲\u3000', 'x', '甲\u3000x'],
])('the draft %j with the words %j is %j', (draft, words, merged) => {
  expect(mergeVoiceTranscriptIntoDraft(draft, words)).toBe(merged);
});

test.each([
  ['今天天汽', '今天天气很好', '很好'],
  ['嗯，请看。', '请看一下。', '一下。'],
  ['好', '好的，好', '的，好'],
  ['Done.', 'Done. I am here', ' I am here'],
])('behind %j, the transcript %j has the new words %j', (earlier, transcript, added) => {
  expect(wordsBehind(earlier, transcript)).toBe(added);
});

test.each([
  ['a', 'b', ' \n', 'append', 'a\nb'],
  ['a', 'b', 'a\r\n', 'edit', 'a\nb'],
  ['a', 'b', 'b', 'append', 'a\nb'],
  ['a', 'b', 'b', 'edit', 'b'],
  ['a', 'b', 'b', 'clarify', 'b'],
  ['a', 'b', ' A,\r\nb. ', 'append', 'A,\r\nb.'],
  ['', 'b', ' b ', 'new', 'b'],
  ['a ', '', ' a', 'append', 'a'],
  ['a ', '', '', 'append', 'a '],
])(
  'the draft %j with the words %j, refined to %j (%s), becomes %j',
  (baseDraft, transcript, refinedDraft, intent, kept) => {
    expect(finalizeVoiceDraft({ baseDraft, transcript, refinedDraft, intent })).toBe(kept);
  },
);

test('decibels become a level', () => {
  const meterings = [-Infinity, -70, -60, -30, 0, 6, Number.NaN, undefined];
  expect(meterings.map(voiceMeterToLevel)).toEqual([0, 0, 0, 0.5, 1, 1, 0, 0]);
});
