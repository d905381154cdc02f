import { isRefusal } from '@/model/failure/apiErrorStatus';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';

/** The text shown for a change of a room that has failed, or may have failed. */
export type ChangeFailure =
  'failure_forbidden' | 'failure_unconfirmed' | 'spaces_manage_action_failed';

export function changeFailure(error: unknown): ChangeFailure {
  if (isUnconfirmed(error)) return 'failure_unconfirmed';
  return isRefusal(error, 'FORBIDDEN') ? 'failure_forbidden' : 'spaces_manage_action_failed';
}
