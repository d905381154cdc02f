import { expect, test, vi } from 'vitest';
import { getReasoningEffortPreference } from '@/storage/documents/reasoningEfforts';
import { appendCapabilityInvocation, resolveComposerInputChange } from './composerText';
import { focusDesktopComposerBlankArea } from './desktop/composerFocus';
import { resolveDesktopComposerKeyboardAction } from './desktop/composerRules';
import { resolveComposerTextInputHeight } from './field/inputHeight';
import { levelMeterBars } from './levelMeter';
import { reasoningEffortChoice } from './reasoningEffortChoice';

test.each([
  ['sent', 'sent', 'ignore-stale-replay'],
  ['sent', '', 'keep-clear-guard'],
  ['sent', 'sent!', 'accept'],
  ['', '', 'accept'],
])('after "%s" was cleared, a report of "%s": %s', (pendingClearedValue, nextValue, verdict) => {
  expect(resolveComposerInputChange({ nextValue, pendingClearedValue })).toBe(verdict);
});

test.each([
  ['', '/review '],
  ['请看', '请看 /review '],
  ['请看\u3000', '请看\u3000/review '],
  ['Look\n', 'Look\n/review '],
])('an invocation after %j', (draft, joined) => {
  expect(appendCapabilityInvocation(draft, '/review')).toBe(joined);
});

test.each([
  ['', 200, 30],
  ['a\nb\nc', 29, 79],
  ['one line that wraps', 53.2, 54],
  ['a\n'.repeat(9), 0, 129],
  ['a', Number.NaN, 30],
])('a field with %j, measured as %d, is %i high', (value, contentHeight, height) => {
  expect(resolveComposerTextInputHeight({ value, contentHeight, lineHeight: 25 })).toBe(height);
});

test('the meter draws a level beyond its scale as the loudest, and an unknown level as silence', () => {
  const heights = (level?: number) => levelMeterBars(level).map(({ height }) => height);
  expect(heights(2)).toEqual([19, 21, 22, 25, 30, 35, 37, 34, 28, 24, 21, 19]);
  expect(heights(Number.NaN)).toEqual([6, 7, 7, 7, 8, 9, 9, 9, 8, 7, 7, 6]);
});

test("cycling goes through the efforts in the model's order, and each model has its own choice", () => {
  const efforts = ['low', 'medium', 'deep', 'xhigh'].map((id) => ({ id, name: `${id}!` }));
  const choice = (id: string) =>
    reasoningEffortChoice(
      'codex',
      { id, name: id, supportedReasoningEfforts: efforts, defaultReasoningEffort: 'xhigh' },
      getReasoningEffortPreference('codex', id),
    );
  const labels = Array.from({ length: 3 }, () => {
    choice('large')?.cycle();
    return choice('large')?.label;
  });
  expect(labels).toEqual(['deep!', 'Extra high', 'Low']);
  expect(choice('small')?.label).toBe('Medium');
});

test.each([
  [{}, 'submit'],
  [{ metaKey: true }, 'submit'],
  [{ shiftKey: true }, 'newline'],
  [{ shiftKey: true, ctrlKey: true }, 'none'],
  [{ altKey: true }, 'none'],
  [{ isComposing: true }, 'none'],
  [{ keyCode: 229 }, 'none'],
  [{ key: 'a' }, 'none'],
])('on the desktop, Enter with %j: %s', (held, action) => {
  expect(resolveDesktopComposerKeyboardAction({ key: 'Enter', ...held })).toBe(action);
});

test.each([
  [0, false, 1],
  [2, false, 0],
  [0, true, 0],
])('button %i of the mouse, on a control: %s, focuses %i times', (button, onControl, times) => {
  const [focus, preventDefault] = [vi.fn(), vi.fn()];
  const target = Object.assign(new EventTarget(), { closest: () => (onControl ? {} : null) });
  focusDesktopComposerBlankArea({ button, target, preventDefault }, focus);
  expect(focus).toHaveBeenCalledTimes(times);
  expect(preventDefault).toHaveBeenCalledTimes(times);
});
