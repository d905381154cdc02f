/*
 * Takes one copy feedback, on fake timers, through overlapping, repeated and refused copies.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createCopyFeedback } from './copyFeedback';

afterEach(() => void vi.useRealTimers());

test('the status "copied" ends some time after the last copy, "failed" stays', async () => {
  vi.useFakeTimers();
  const write = vi.fn(async () => {});
  const feedback = createCopyFeedback('text', write, 1500);
  await Promise.all([feedback.copy(), feedback.copy()]);
  expect(write.mock.calls).toEqual([['text']]);

  vi.advanceTimersByTime(1000);
  // Clears the running timer 500 ms before its end and starts a new one, so "idle" comes 1500 ms
  // from here.
  await feedback.copy();
  vi.advanceTimersByTime(1499);
  expect(feedback.getState()).toBe('copied');
  vi.advanceTimersByTime(1);
  expect(feedback.getState()).toBe('idle');

  await feedback.copy();
  write.mockRejectedValueOnce(new Error('refused'));
  await feedback.copy();
  // The refused copy has cleared the timer of the copy before it, so no timer is left that could
  // set "idle".
  vi.runAllTimers();
  expect(feedback.getState()).toBe('failed');
});
