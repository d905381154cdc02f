export type ScheduleRule =
  /** `at` is in epoch milliseconds. */
  { kind: 'once'; at: number } | { kind: 'interval' | 'calendar' };

/**
 * A task that the service makes an agent start at a set time. Agents create schedules when a person asks
 * for one.
 */
export interface Schedule {
  id: string;
  sessionId: string;
  /** Set by the service. A change has to name it, and is refused when the task has changed since. */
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

/** Whether the task can still start work, now or after a pause. */
export const isAliveSchedule = ({ state }: Schedule): boolean =>
  state === 'active' || state === 'paused';

export const hasActiveSchedule = (tasks: readonly Schedule[]): boolean =>
  tasks.some(isAliveSchedule);

/**
 * The action that pauses the task, or resumes it after a pause. A task that runs only once cannot be
 * paused.
 */
export function pauseActionOf(task: Schedule): 'pause' | 'resume' | undefined {
  if (task.rule.kind === 'once' || !isAliveSchedule(task)) return undefined;
  return task.state === 'paused' ? 'resume' : 'pause';
}
