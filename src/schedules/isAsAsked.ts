import type { Schedule, ScheduleAction, ScheduleChanges } from '@/model/session/schedule';

/** Whether a task is already as a change would make it; one that is gone is undefined. */
export function isAsAsked(
  task: Schedule | undefined,
  action: ScheduleAction,
  { prompt, timeDescription }: ScheduleChanges = {},
): boolean {
  if (action === 'delete') return !task || task.state === 'deleted';
  if (!task) return false;
  if (action !== 'update') return task.state === (action === 'pause' ? 'paused' : 'active');
  if (task.prompt !== prompt) return false;
  if (timeDescription === undefined) return true;
  return task.rule.kind === 'once'
    ? task.rule.at === Date.parse(timeDescription)
    : task.timeDescription === timeDescription;
}
