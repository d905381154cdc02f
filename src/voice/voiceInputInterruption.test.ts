import { expect, test } from 'vitest';
import {
  notifyVoiceInputInterruption,
  subscribeVoiceInputInterruption,
} from './voiceInputInterruption';

test('a notice reaches those who listened when it began, whoever comes or goes meanwhile', () => {
  const told: string[] = [];
  const removeFirst = subscribeVoiceInputInterruption(() => {
    removeFirst();
    removeSecond();
    subscribeVoiceInputInterruption((reason) => told.push(`late ${reason}`));
  });
  const removeSecond = subscribeVoiceInputInterruption((reason) => told.push(`second ${reason}`));
  notifyVoiceInputInterruption('a');
  notifyVoiceInputInterruption('b');
  expect(told).toEqual(['second a', 'late b']);
});
