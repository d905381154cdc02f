import { isRefusal } from '@/model/failure/apiErrorStatus';
import { failureKey } from '@/model/failure/unconfirmedChange';

/** The text shown for a change of a room that has failed, or may have failed. */
export type ChangeFailure =
  'failure_forbidden' | 'failure_unconfirmed' | 'spaces_manage_action_failed';

export const changeFailure = (error: unknown): ChangeFailure =>
  isRefusal(error, 'FORBIDDEN')
    ? 'failure_forbidden'
    : failureKey(error, 'spaces_manage_action_failed');
