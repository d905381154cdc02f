import { describeFailure } from '@/i18n/describeFailure';
import type { PlainMessageKey } from '@/i18n/keys';
import { i18n } from '@/i18n/setup';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import { alert } from '@/platform/dialogs';
import { tell } from '@/ui/status/tell';

/** Says in an alert what has failed, and why. A change that may have been made is not called failed. */
export function tellFailed(
  what: PlainMessageKey,
  error: unknown,
  reason = describeFailure(error, i18n.t('error_unknown')),
): void {
  if (isUnconfirmed(error)) tell('failure_unconfirmed');
  else alert(i18n.t(what), reason);
}
