import type { PlainMessageKey } from '@/i18n/keys';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';

/** Shows the result of an action in an alert without a title. */
export const tell = (message: PlainMessageKey): void => alert('', i18n.t(message));
