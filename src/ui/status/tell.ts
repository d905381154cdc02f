import type { PlainMessageKey } from '@/i18n/keys';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';

/** Says in an alert without a title how an action has ended. */
export const tell = (message: PlainMessageKey): void => alert('', i18n.t(message));
