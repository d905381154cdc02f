import { beforeEach, expect, test, vi } from 'vitest';
import { announceLiveText } from './index.native';

const announced = vi.hoisted(() => [] as string[]);
vi.mock('@/platform/os', () => ({ os: 'ios' }));
vi.mock('react-native', () => ({
  AccessibilityInfo: {
    announceForAccessibilityWithOptions: (text: string) => announced.push(text),
  },
}));

const show = (text: string) => announceLiveText(text, () => {});

beforeEach(() => {
  vi.useFakeTimers();
  announced.length = 0;
});

test('two errors at the same time are both announced, each once, although two screens show them', () => {
  for (const text of ['offline', 'not saved', 'offline', 'not saved']) show(text);
  vi.runAllTimers();
  expect(announced).toEqual(['offline', 'not saved']);
});

test('the same error is announced again when it happens again', () => {
  for (let attempt = 0; attempt < 2; attempt++) {
    show('not sent');
    vi.advanceTimersByTime(1000);
  }
  expect(announced).toEqual(['not sent', 'not sent']);
});

test('a list that grows every moment is announced once', () => {
  let forget = () => {};
  for (const text of ['a failed', 'a and b failed', 'a, b and c failed']) {
    forget();
    forget = show(text);
    vi.advanceTimersByTime(400);
  }
  vi.runAllTimers();
  expect(announced).toEqual(['a, b and c failed']);
});
