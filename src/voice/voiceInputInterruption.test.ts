import { expect, test } from 'vitest';
import {
  notifyVoiceInputInterruption,
  subscribeVoiceInputInterruption,
} from './voiceInputInterruption';

test('a notice reaches exactly the listeners that were subscribed when it was sent', () => {
  const received: string[] = [];
  const removeFirst = subscribeVoiceInputInterruption(() => {
    removeFirst();
    removeSecond();
    subscribeVoiceInputInterruption((reason) => received.push(`late ${reason}`));
  });
  const removeSecond = subscribeVoiceInputInterruption((reason) =>
    received.push(`second ${reason}`),
  );
  notifyVoiceInputInterruption('a');
  notifyVoiceInputInterruption('b');
  expect(received).toEqual(['second a', 'late b']);
});
