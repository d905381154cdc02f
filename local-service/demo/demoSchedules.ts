import type { ServiceState } from '../state/state';
import type { Say } from './say';

const DAY_MS = 24 * 60 * 60 * 1000;

/** A task that repeats, and one that runs once, in three days at 09:30 in Shanghai. */
export function addDemoSchedules({ schedules }: ServiceState, sessionId: string, say: Say): void {
  schedules.add({
    sessionId,
    prompt: say('汇总昨天的提交，发到群里', 'Sum up the commits of yesterday for the group'),
    timeDescription: say('每个工作日 09:00', 'Every weekday at 09:00'),
  });
  const at = new Date(Date.now() + 3 * DAY_MS).setUTCHours(1, 30, 0, 0);
  schedules.add({
    sessionId,
    prompt: say(
      '看看发布后的注册人数，有异常就告诉我',
      'Check the sign-ups after the release and report anything unusual',
    ),
    rule: { kind: 'once', at },
    timeDescription: new Date(at).toISOString(),
  });
}
