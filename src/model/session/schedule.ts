export type ScheduleRule =
  /** `at` is in epoch milliseconds. */
  { kind: 'once'; at: number } | { kind: 'interval' | 'calendar' };

/** Work that the service has an agent start at a set time. Agents make these when asked to. */
export interface Schedule {
  id: string;
  sessionId: string;
  /** The service's own; a change names it, and is refused when the task has changed since. */
  version: unknown;
  state: 'active' | 'paused' | 'ended' | 'deleted';
  rule: ScheduleRule;
  /** IANA name of the zone in which a single time is shown and edited. */
  timezone: string;
  /** The service's words for the time of a task that repeats. */
  timeDescription: string;
  prompt: string;
  agentIdentityId?: string;
}

export type ScheduleAction = 'pause' | 'resume' | 'delete' | 'update';

export type ScheduleChanges = Partial<Pick<Schedule, 'prompt' | 'timeDescription'>>;

/** It can still start work, now or after a pause. */
export const isAliveSchedule = ({ state }: Schedule): boolean =>
  state === 'active' || state === 'paused';

export const hasActiveSchedule = (tasks: readonly Schedule[]): boolean =>
  tasks.some(isAliveSchedule);

/** What pauses the task or ends its pause. A task for one time knows no pause. */
export function pauseActionOf(task: Schedule): 'pause' | 'resume' | undefined {
  if (task.rule.kind === 'once' || !isAliveSchedule(task)) return undefined;
  return task.state === 'paused' ? 'resume' : 'pause';
}
