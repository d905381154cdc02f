export type ScheduleRule =
  /** `at` is in epoch milliseconds. */
  | { kind: 'once'; at: number }
  /** "unknown" stands for every kind that only newer versions of the app know. */
  | { kind: 'interval' | 'calendar' | 'unknown' };

/**
 * A scheduled task, which the service gives to an agent at a set time, once or repeatedly. Agents create
 * these tasks when a person asks for them.
 */
export interface Schedule {
  id: string;
  sessionId: string;
  /**
   * Set by the service. Each request to change the task contains the version that the person has seen. If
   * the task has another version by then, the service refuses the request.
   */
  version: unknown;
  state: 'active' | 'paused' | 'ended' | 'deleted';
  rule: ScheduleRule;
  /** The IANA name of the time zone in which the time of the task is shown. */
  timezone: string;
  /** The service's text for the times of a repeated task, for example "every Monday at 9". */
  timeDescription: string;
  prompt: string;
  agentIdentityId?: string;
}

export type ScheduleAction = 'pause' | 'resume' | 'delete' | 'update';

export type ScheduleChanges = Partial<Pick<Schedule, 'prompt' | 'timeDescription'>>;

/** Whether the task will still run, now or after a pause. */
export const isAliveSchedule = ({ state }: Schedule): boolean =>
  state === 'active' || state === 'paused';

/** Paused tasks count too. */
export const hasActiveSchedule = (tasks: readonly Schedule[]): boolean =>
  tasks.some(isAliveSchedule);

/**
 * Returns the action that the screen offers: to pause the task, or to resume a paused one. Undefined for a
 * task that runs only once, or has ended.
 */
export function pauseActionOf(task: Schedule): 'pause' | 'resume' | undefined {
  if (task.rule.kind === 'once' || !isAliveSchedule(task)) return undefined;
  return task.state === 'paused' ? 'resume' : 'pause';
}
