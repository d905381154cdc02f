import { flag, needed, record, text } from '@/model/read/fields';
import type { Schedule, ScheduleChanges } from '@/model/session/schedule';
import { accountDocument } from '@/storage/documents/accountDocument';

export interface ScheduleField {
  text: string;
  /** The text when the person opened the task. */
  opened: string;
  /** The text in the last loaded version of the task. */
  saved: string;
  /** Whether another device has saved a different text while the person was editing this field. */
  isContested?: boolean;
}

export interface SentScheduleChanges extends ScheduleChanges {
  /** The task before the change. Missing if the service has refused the change. */
  before?: Pick<Schedule, 'version'> & { time: string };
}

/** Texts that the user has typed into the form of a scheduled task and not saved. */
export interface ScheduleDraft {
  prompt: ScheduleField;
  time: ScheduleField;
  /** The changes that were sent last. They may have been saved although the answer was lost. */
  sent?: SentScheduleChanges;
}

const readField = record<ScheduleField>({
  text: needed(text),
  opened: needed(text),
  saved: needed(text),
  isContested: flag,
});
const readDraft = record<ScheduleDraft>({
  prompt: needed(readField),
  time: needed(readField),
  sent: record<SentScheduleChanges>({
    prompt: text,
    timeDescription: text,
    before: record({ version: (value) => value, time: needed(text) }),
  }),
});

const drafts = accountDocument('vantorel:scheduleDrafts:v1', (value) => readDraft(value) ?? null);

export const hydrateScheduleDraftStorage = drafts.hydrate;
export const clearScheduleDraftAccount = drafts.clearAccount;
export const hasScheduleDrafts = drafts.hasAccount;
export const scheduleDraftOf = drafts.entry;
