import { randomUUID } from 'node:crypto';
import type { Schedule, ScheduleAction, ScheduleChanges } from '@/model/session/schedule';
import { HttpError } from '../errors';
import type { Rooms } from './rooms';
import type { Sessions } from './sessions';

type StoredSchedule = Schedule & { version: number };

export type NewSchedule = Pick<Schedule, 'sessionId' | 'prompt'> & Partial<StoredSchedule>;

export interface ScheduleChange extends ScheduleChanges {
  id: string;
  sessionId: string;
  version: unknown;
  action: ScheduleAction;
}

const INSTANT = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d)?(Z|[+-]\d\d:\d\d)$/;

/** The scheduled tasks of sessions. This service only stores the tasks, and never runs them. */
export class Schedules {
  private readonly tasks = new Map<string, StoredSchedule>();

  constructor(
    private readonly sessions: Sessions,
    private readonly rooms: Rooms,
  ) {}

  add(seed: NewSchedule): Schedule {
    const task: StoredSchedule = {
      id: `schedule_${randomUUID()}`,
      version: 1,
      state: 'active',
      rule: { kind: 'calendar' },
      timezone: 'Asia/Shanghai',
      timeDescription: 'Every day at 09:00',
      agentIdentityId: this.sessions.get(seed.sessionId)?.agentIdentityId ?? undefined,
      ...seed,
    };
    this.tasks.set(task.id, task);
    return task;
  }

  /** The tasks that will still run. */
  active(): Schedule[] {
    return this.all().filter(({ state }) => state === 'active');
  }

  list(userId: string, { sessionId, roomId }: { sessionId?: string; roomId?: string }): Schedule[] {
    return this.all().filter(
      (task) =>
        this.sessions.get(task.sessionId)?.userId === userId &&
        (!sessionId || task.sessionId === sessionId) &&
        (!roomId || this.rooms.bindingOf(task.sessionId)?.room.id === roomId),
    );
  }

  change(userId: string, request: ScheduleChange): void {
    const { sessionId } = request;
    this.sessions.owned(userId, sessionId);
    const task = this.tasks.get(request.id);
    if (task?.sessionId !== sessionId) throw new HttpError(404, 'schedule_not_found');
    if (request.version !== task.version) throw new HttpError(409, 'schedule_version_conflict');
    if (request.action === 'delete') this.tasks.delete(task.id);
    else this.tasks.set(task.id, { ...task, ...changes(task, request), version: task.version + 1 });
  }

  /** The tasks of a deleted session have ended. */
  private all(): StoredSchedule[] {
    return [...this.tasks.values()].map((task) =>
      this.sessions.get(task.sessionId)?.deletedAt ? { ...task, state: 'ended' } : task,
    );
  }
}

/** The real service writes times in its own words too. */
const inOwnWords = (typed: string): string =>
  typed.replace(/^daily at (\d\d)$/, 'Every day at $1:00');

function changes(task: Schedule, request: ScheduleChange): Partial<Schedule> {
  const { action, prompt, timeDescription } = request;
  if (action === 'pause') return { state: 'paused' };
  if (action === 'resume') return { state: 'active' };
  if (action !== 'update' || !prompt?.trim()) throw new HttpError(400, 'invalid_schedule');
  if (timeDescription === undefined) return { prompt };
  if (task.rule.kind !== 'once') return { prompt, timeDescription: inOwnWords(timeDescription) };
  const at = INSTANT.test(timeDescription) ? Date.parse(timeDescription) : Number.NaN;
  if (Number.isNaN(at)) throw new HttpError(400, 'invalid_schedule_time');
  return { prompt, timeDescription, rule: { kind: 'once', at } };
}
