import { expect } from 'vitest';
import type { Control } from '../../local-service/control';
import { HOME } from '../../local-service/server';
import { addTalk } from './conversation';

const MINUTES = 60_000;
const HOUR = 60 * MINUTES;

interface Trouble {
  /** How far the device's clock is ahead of the service's. */
  clockAhead: number;
  /** How long the machine takes for each answer. */
  answerMs?: number;
}

export const troubles: [string, Trouble][] = [
  ['with a clock that is ten minutes fast', { clockAhead: 10 * MINUTES }],
  [
    'with a clock that is ten minutes slow, and a machine that takes 6 s for each answer',
    { clockAhead: -10 * MINUTES, answerMs: 6000 },
  ],
];

/**
 * An agent asks "Old?" while the person is there. The person leaves, "Old?" is refused on the computer, the agent asks
 * "New?", and an hour passes.
 */
export const lateAnswer = ({ clockAhead, answerMs }: Trouble) => ({
  /** How far the device's clock is ahead before the hour, and after it. */
  clockBefore: clockAhead - HOUR,
  clockAfter: clockAhead,

  arrange(control: Control): void {
    addTalk(control, 1);
    control.setMachineClock(HOME.machineId, -HOUR);
    control.scriptReply(HOME.machineId, [
      { do: 'ask', title: 'Old?', content: 'rm old' },
      { do: 'ask', title: 'New?', content: 'rm new' },
    ]);
  },

  async letHourPass(control: Control): Promise<void> {
    const [old] = control.questions('talk');
    control.answer('talk', old?.permissionId ?? '', 'reject_once');
    await expect.poll(() => control.questions('talk').length).toBe(2);
    control.setMachineClock(HOME.machineId, 0);
    if (answerMs) control.next('*.*', { type: 'wait', ms: answerMs }, Infinity);
  },

  /** The choices that the machine has received. */
  answers: (control: Control) => control.questions('talk').map(({ optionId }) => optionId),
});
