import { type ReadList, readList } from '@/model/read/answers';
import { readSchedule } from '@/model/read/readSchedule';
import type { Schedule, ScheduleAction, ScheduleChanges } from '@/model/session/schedule';
import { jsonRequest } from '@/service/http/apiRequests';
import { type ApiCall, authApi } from '@/service/http/httpClient';

/** Selects the tasks of a session, of a room, or of a session in a room. */
export interface ScheduleScope {
  sessionId?: string;
  roomId?: string;
}

export type ScheduleClient = ReturnType<typeof createScheduleClient>;

export function createScheduleClient(call: ApiCall) {
  return {
    async list({ sessionId, roomId }: ScheduleScope): Promise<ReadList<Schedule>> {
      const query = new URLSearchParams({
        ...(sessionId && { sessionId }),
        ...(roomId && { roomId }),
      });
      return readList(await call(`/schedules?${query}`), 'tasks', readSchedule);
    },

    async mutate(task: Schedule, action: ScheduleAction, changes?: ScheduleChanges): Promise<void> {
      const { sessionId, id, version } = task;
      await call('/schedules', jsonRequest('POST', { ...changes, sessionId, id, version, action }));
    },
  };
}

export const scheduleClient = createScheduleClient(authApi);
