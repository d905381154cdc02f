import { expect, test } from 'vitest';
import { i18n } from '@/i18n/setup';
import { relativeTime } from './useRelativeTime';

test.each([
  ['2026-03-10T12:05:00Z', 'Just now'],
  ['2026-03-10T11:59:01Z', 'Just now'],
  ['2026-03-10T11:00:01Z', '59m ago'],
  ['2026-03-10T11:00:00Z', '1h ago'],
  ['2026-03-09T12:01:00Z', '23h ago'],
  ['2026-03-08T12:00:00Z', '2d ago'],
  ['', ''],
])('at noon on 10 March, the text for "%s" is "%s"', (time, words) => {
  expect(relativeTime(time, i18n.getFixedT('en'), Date.parse('2026-03-10T12:00:00Z'))).toBe(words);
});
