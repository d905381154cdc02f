import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import type { Schedule, ScheduleAction, ScheduleChanges } from '@/model/session/schedule';
import { keepEdits } from '@/model/value/keepEdits';
import { onNetworkReturn } from '@/platform/onNetworkReturn';
import { isAsAsked } from './isAsAsked';
import type { ScheduleClient, ScheduleScope } from './scheduleClient';
import { scheduleEditTime, toTimeDescription } from './scheduleTime';

const POLL_MS = 15_000;
/** The tasks are read more often while that fails. */
const RETRY_MS = 5000;

interface Drafts {
  prompt: string;
  time: string;
}

/** The task whose sheet is open, as it was last read, and what has been typed since. */
export interface OpenSchedule extends Drafts {
  task: Schedule;
  originalTime: string;
}

export interface ScheduleListState {
  tasks: readonly Schedule[];
  loading: boolean;
  failed: boolean;
  /** A change is on its way. */
  busy: boolean;
  open: OpenSchedule | null;
}

const draftsOf = (task: Schedule): Drafts => ({
  prompt: task.prompt,
  time: scheduleEditTime(task),
});

/** The sheet with a newer record of its task: what the person has changed stays. */
function renewed({ task, prompt, time, originalTime }: OpenSchedule, newer: Schedule) {
  const drafts = draftsOf(newer);
  const before = { prompt: task.prompt, time: originalTime };
  return {
    ...keepEdits(drafts, { prompt, time }, before),
    task: newer,
    originalTime: drafts.time,
  };
}

const isEdited = ({ task, prompt, time, originalTime }: OpenSchedule) =>
  prompt !== task.prompt || time !== originalTime;

export const canSaveSchedule = ({ open, busy }: ScheduleListState): boolean =>
  !busy && !!open?.prompt.trim() && !!open.time.trim() && isEdited(open);

export type ScheduleList = ReturnType<typeof createScheduleList>;

/** The scheduled tasks of one conversation. No event tells of them, so they are read again. */
export function createScheduleList(
  scope: ScheduleScope,
  client: ScheduleClient,
  confirmDiscard: () => Promise<boolean>,
) {
  const store = createStore<ScheduleListState>()(() => ({
    tasks: [],
    loading: true,
    failed: false,
    busy: false,
    open: null,
  }));
  const { getState } = store;
  const loads = currentOnly();
  let isStarted = false;
  let isReadable = true;
  let poll: { everyMs: number; timer: ReturnType<typeof setInterval> } | undefined;
  let stopWaiting = () => {};

  /** The poll rests while a task is open or being changed. */
  function update(change: Partial<ScheduleListState>): void {
    store.setState(change);
    const { open, busy } = getState();
    const everyMs = isStarted && !open && !busy ? (isReadable ? POLL_MS : RETRY_MS) : 0;
    if (poll?.everyMs === everyMs) return;
    clearInterval(poll?.timer);
    poll = everyMs ? { everyMs, timer: setInterval(load, everyMs) } : undefined;
  }

  /** Shows the newest record of every task, also in the open sheet. */
  function show(read: readonly Schedule[]): void {
    const { open } = getState();
    const newer = open && read.find(({ id }) => id === open.task.id);
    update({
      tasks: read.filter(({ state }) => state !== 'ended'),
      ...(newer && { open: renewed(open, newer) }),
    });
  }

  async function load(): Promise<void> {
    const isCurrent = loads.begin();
    const read = await client.list(scope).catch(() => null);
    if (!isCurrent()) return;
    isReadable = !!read;
    if (read) show(read);
    update({ failed: !read, loading: false });
  }

  function reload(): Promise<void> {
    update({ loading: true, failed: false });
    return load();
  }

  async function mutate(task: Schedule, action: ScheduleAction, changes?: ScheduleChanges) {
    if (getState().busy) return;
    // A poll that is still on its way would wipe out the news that the change has failed.
    const isCurrent = loads.begin();
    update({ busy: true, failed: false, loading: false });
    let isDone = await client.mutate(task, action, changes).then(
      () => true,
      () => false,
    );
    if (!isDone && isCurrent()) {
      // The answer may have been lost, or the task have changed: a change has to name what it is now.
      const read = await client.list(scope).catch(() => null);
      if (read && isCurrent()) {
        const now = read.find(({ id }) => id === task.id);
        isDone = isAsAsked(now, action, changes);
        show(read);
      }
    }
    if (isCurrent()) {
      const { open } = getState();
      const isSettled = action === 'update' || action === 'delete' || !open || !isEdited(open);
      if (isDone && isSettled) update({ open: null });
      if (isDone) await reload();
      else update({ failed: true });
    }
    update({ busy: false });
  }

  return {
    ...readable(store),
    start(): Promise<void> {
      isStarted = true;
      stopWaiting = onNetworkReturn(() => {
        if (poll) void load();
      });
      return reload();
    },
    stop(): void {
      isStarted = false;
      stopWaiting();
      loads.cancel();
      update({ open: null });
    },
    reload,

    act: (task: Schedule, action: Exclude<ScheduleAction, 'update'>) => mutate(task, action),

    openTask(task: Schedule): void {
      const drafts = draftsOf(task);
      update({ open: { ...drafts, task, originalTime: drafts.time } });
    },

    edit(drafts: Partial<Drafts>): void {
      const { open } = getState();
      if (open) update({ open: { ...open, ...drafts } });
    },

    async save(): Promise<void> {
      const { open } = getState();
      if (!open || !canSaveSchedule(getState())) return;
      const { task, prompt, time, originalTime } = open;
      const newTime = time !== originalTime && { timeDescription: toTimeDescription(time) };
      await mutate(task, 'update', { prompt, ...newTime });
    },

    async closeTask(): Promise<void> {
      const { open, busy } = getState();
      if (!open || busy) return;
      if (!isEdited(open) || (await confirmDiscard())) update({ open: null });
    },
  };
}
