import type { Schedule, ScheduleAction, ScheduleChanges } from '@/model/session/schedule';

/** Whether a task is already as a change would make it. */
export function isAsAsked(
  task: Schedule,
  action: ScheduleAction,
  { prompt, timeDescription }: ScheduleChanges = {},
): boolean {
  if (action === 'delete') return task.state === 'deleted';
  if (action !== 'update') return task.state === (action === 'pause' ? 'paused' : 'active');
  if (task.prompt !== prompt) return false;
  if (timeDescription === undefined) return true;
  return task.rule.kind === 'once'
    ? task.rule.at === Date.parse(timeDescription)
    : task.timeDescription === timeDescription;
}
