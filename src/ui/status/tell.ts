import type { PlainMessageKey } from '@/i18n/keys';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';

/**
 * Shows the result of an action in an alert. `subject` is the alert's title. It is needed if the page of the action
 * may have closed, because the person could not tell otherwise what the alert is about.
 */
export const tell = (message: PlainMessageKey, subject?: PlainMessageKey): void =>
  alert(subject ? i18n.t(subject) : '', i18n.t(message));
