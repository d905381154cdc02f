import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { failureStatus } from '@/model/failure/apiErrorStatus';
import { failureKey } from '@/model/failure/unconfirmedChange';
import type { ReadList } from '@/model/read/answers';
import { readable } from '@/model/screen/screenModel';
import {
  isAliveSchedule,
  type Schedule,
  type ScheduleAction,
  type ScheduleChanges,
} from '@/model/session/schedule';
import { onNetworkReturn } from '@/platform/onNetworkReturn';
import type { DocumentEntry } from '@/storage/documents/accountDocument';
import type { ScheduleDraft, ScheduleField } from '@/storage/documents/scheduleDrafts';
import { hasChanges, newestOf, type ScheduleClient, type ScheduleScope } from './scheduleClient';
import { refusalOf, scheduleEditTime, type TimeRefusal, toTimeDescription } from './scheduleTime';

const POLL_MS = 15_000;
/** After a failed load, the list is loaded again sooner. */
const RETRY_MS = 5000;

/** The task whose sheet is open, in its last loaded version, with the person's edits. */
export interface OpenSchedule extends ScheduleDraft {
  task: Schedule;
}

type ListFailure = 'schedules_failed' | 'failure_unconfirmed';

export interface ScheduleListState {
  tasks: readonly Schedule[];
  loading: boolean;
  /** Why the last load or change has failed. */
  failure: ListFailure | null;
  /** The change that is being sent. */
  changing: { taskId: string; action: ScheduleAction } | null;
  open: OpenSchedule | null;
  /** The last typed time that could not be saved. */
  refusedTime: { text: string; why: TimeRefusal } | null;
}

const savedIn = (task: Schedule) => ({ prompt: task.prompt, time: scheduleEditTime(task) });

const unchangedField = (saved: string): ScheduleField => ({ text: saved, opened: saved, saved });

function openedTask(task: Schedule): OpenSchedule {
  const { prompt, time } = savedIn(task);
  return { task, prompt: unchangedField(prompt), time: unchangedField(time) };
}

const timeToSend = ({ task, time }: OpenSchedule) =>
  toTimeDescription(time.text, time.opened, task);

const isChanged = ({ text, saved }: ScheduleField) => text !== saved;

/**
 * The field after the task was loaded again. The person's edit stays, and `saved` is the new text.
 * `isContested` is set if that text comes from another device.
 */
function renewedField(field: ScheduleField, saved: string, isOwnSave: boolean): ScheduleField {
  if (!isChanged(field)) return unchangedField(saved);
  const isContested = !isOwnSave && (field.isContested || saved !== field.saved);
  return { ...field, saved, isContested };
}

function renewed(open: OpenSchedule, newer: Schedule): OpenSchedule {
  const { prompt, time, sent } = open;
  const saved = savedIn(newer);
  const isOwnSave = !!sent && hasChanges(newer, 'update', sent);
  // The service may write the time in another way than the person. If the time is the one that was
  // sent, the field counts as unchanged nevertheless.
  const isOwnTime = isOwnSave && timeToSend(open) === sent.timeDescription;
  return {
    task: newer,
    sent,
    prompt: renewedField(prompt, saved.prompt, isOwnSave),
    time: isOwnTime ? unchangedField(saved.time) : renewedField(time, saved.time, isOwnSave),
  };
}

/** The text from another device that "Save" would overwrite; null if there is none. */
export const replacedText = (field: ScheduleField): string | null =>
  field.isContested && isChanged(field) ? field.saved : null;

export const isEdited = ({ prompt, time }: OpenSchedule): boolean =>
  isChanged(prompt) || isChanged(time);

/** Why the time in the open sheet can't be saved. Null again as soon as the person changes it. */
export const timeRefusalIn = ({ open, refusedTime }: ScheduleListState): TimeRefusal | null =>
  refusedTime && open?.time.text === refusedTime.text ? refusedTime.why : null;

export const canSaveSchedule = ({ open, changing }: ScheduleListState): boolean =>
  !changing &&
  !!open &&
  isAliveSchedule(open.task) &&
  !!open.prompt.text.trim() &&
  !!open.time.text.trim() &&
  isEdited(open);

/** The key of the text for a failed change. The service answers 400 or 422 if it doesn't understand a time. */
function failureOf(error: unknown, changes?: ScheduleChanges) {
  const hasWrongTime = changes?.timeDescription && [400, 422].includes(failureStatus(error) ?? 0);
  return hasWrongTime ? 'schedules_time_unclear' : failureKey(error, 'schedules_failed');
}

/** Whether there is nothing to show: no tasks, no loading, no error and no open sheet. */
export const isEmptyList = ({ tasks, loading, failure, open }: ScheduleListState): boolean =>
  tasks.length === 0 && !loading && !failure && !open;

export type ScheduleList = ReturnType<typeof createScheduleList>;

interface ScheduleListPorts {
  client: ScheduleClient;
  /** Where the edits of a task are stored until they are saved or discarded. */
  draftOf(taskId: string): DocumentEntry<ScheduleDraft>;
  confirmDiscard(): Promise<boolean>;
  /** Called if a change has failed after the list was closed, or while another task is open. */
  tellFailure(failure: ListFailure): void;
}

/**
 * The scheduled tasks of one session or room. No event reports changes, so the list is loaded
 * regularly.
 */
export function createScheduleList(
  scope: ScheduleScope,
  { client, draftOf, confirmDiscard, tellFailure }: ScheduleListPorts,
) {
  const store = createStore<ScheduleListState>()(() => ({
    tasks: [],
    loading: true,
    failure: null,
    changing: null,
    open: null,
    refusedTime: null,
  }));
  const { getState } = store;
  const loads = currentOnly();
  let isStarted = false;
  let lastLoadWorked = true;
  let poll: { everyMs: number; timer: ReturnType<typeof setInterval> } | undefined;
  let stopWaiting = () => {};

  /** Changes the state, and stops the regular loading while a task is open or being changed. */
  function update(change: Partial<ScheduleListState>): void {
    store.setState(change);
    const { open, changing } = getState();
    const everyMs = isStarted && !open && !changing ? (lastLoadWorked ? POLL_MS : RETRY_MS) : 0;
    if (poll?.everyMs === everyMs) return;
    clearInterval(poll?.timer);
    poll = everyMs ? { everyMs, timer: setInterval(load, everyMs) } : undefined;
  }

  /** Shows a task with the person's edits, and stores them. */
  function showEdited(open: OpenSchedule): void {
    update({ open });
    const { task, ...edits } = open;
    if (isEdited(open)) draftOf(task.id).save(edits);
    else draftOf(task.id).remove();
  }

  /** Shows the loaded tasks, also in the open sheet. */
  function show(read: ReadList<Schedule>): void {
    const { open } = getState();
    const newer = open && newestOf(open.task, read);
    update({
      tasks: read.filter(({ state }) => state !== 'ended'),
      ...(newer && { open: renewed(open, newer) }),
    });
  }

  async function load(): Promise<void> {
    const isCurrent = loads.begin();
    const read = await client.list(scope).catch(() => null);
    if (!isCurrent()) return;
    lastLoadWorked = !!read;
    if (read) show(read);
    update({ failure: read ? null : 'schedules_failed', loading: false });
  }

  function reload(): Promise<void> {
    update({ loading: true, failure: null });
    return load();
  }

  async function mutate(task: Schedule, action: ScheduleAction, changes?: ScheduleChanges) {
    if (getState().changing) return null;
    // If this change fails, the answer to a load that is still running would remove the error. That
    // answer is therefore ignored.
    const isCurrent = loads.begin();
    update({ changing: { taskId: task.id, action }, failure: null, loading: false });
    const draft = draftOf(task.id);
    const stored = draft.get();
    const failure = await client.mutate(task, action, changes).then(
      () => null,
      (error) => failureOf(error, changes),
    );
    const endsEditing = !failure && (action === 'update' || action === 'delete');
    // The person may have left the list during the change, opened it again and typed more.
    if (endsEditing && draft.get() === stored) draft.remove();
    /** Null if the person has closed the task during the change. The sheet may then show another task. */
    function ownSheet(): OpenSchedule | null {
      const { open } = getState();
      return open?.task.id === task.id ? open : null;
    }
    if (isCurrent()) {
      const open = ownSheet();
      // After a pause, the sheet stays open if it contains unsaved texts.
      if (!failure && open && (endsEditing || !isEdited(open))) update({ open: null });
      // The change was not made. So if the task has a new time, that time comes from another device.
      if (failure && failure !== 'failure_unconfirmed' && open?.sent) {
        showEdited({ ...open, sent: { ...open.sent, before: undefined } });
      }
      // Another device may have changed the task first. The sheet then shows the new version.
      await reload();
    }
    const open = ownSheet();
    const isTimeUnclear = failure === 'schedules_time_unclear';
    // The sheet shows a refused time at its field. For a task that has ended, it shows the state instead of an error.
    const isInSheet = open && (isTimeUnclear || !isAliveSchedule(open.task));
    const shown = !isInSheet && (isTimeUnclear ? 'schedules_failed' : failure);
    const isLeft = !isStarted || (!open && !!getState().open);
    update({ changing: null, ...(shown && !isLeft && { failure: shown }) });
    if (shown && isLeft) tellFailure(shown);
    return failure;
  }

  /** Closes the open task without its edits. Edits that are being saved stay stored, because saving may fail. */
  function discardTask(): void {
    const { open, changing } = getState();
    if (open && changing?.action !== 'update') draftOf(open.task.id).remove();
    update({ open: null });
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

    async act(task: Schedule, action: Exclude<ScheduleAction, 'update'>): Promise<void> {
      await mutate(task, action);
    },

    /** Shows the task, with edits that were neither saved nor discarded. */
    openTask(task: Schedule): void {
      const edits = draftOf(task.id).get();
      showEdited(edits ? renewed({ ...edits, task }, task) : openedTask(task));
    },

    edit(name: 'prompt' | 'time', text: string): void {
      const { open } = getState();
      if (open) showEdited({ ...open, [name]: { ...open[name], text } });
    },

    async save(): Promise<void> {
      const { open } = getState();
      if (!open || !canSaveSchedule(getState())) return;
      const { task, prompt, time } = open;
      const timeDescription = isChanged(time) ? timeToSend(open) : undefined;
      const refuse = (why: TimeRefusal) => update({ refusedTime: { text: time.text, why } });
      const why = timeDescription && refusalOf(timeDescription);
      if (why) return refuse(why);
      const changes = { prompt: prompt.text, ...(timeDescription && { timeDescription }) };
      const before = { version: task.version, time: time.saved };
      showEdited({ ...open, sent: { ...changes, before } });
      const failure = await mutate(task, 'update', changes);
      if (failure === 'schedules_time_unclear') refuse(failure);
    },

    discardTask,

    async closeTask(): Promise<void> {
      const { open, changing } = getState();
      if (!open) return;
      const losesEdits = isEdited(open) && changing?.action !== 'update';
      if (!losesEdits || (await confirmDiscard())) discardTask();
    },
  };
}
