import { isTimeout, isWithoutAnswer } from '@/model/failure/noAnswer';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import { ApiError } from '@/service/http/apiError';

export type Outage =
  | 'failure_too_often'
  | 'failure_service'
  | 'failure_no_answer'
  | 'failure_unreachable'
  | 'failure_unconfirmed';

/**
 * The key of the text for a failure of the service or of the connection to it. Undefined if the service
 * works and has refused the request.
 */
export function outageOf(error: unknown): Outage | undefined {
  if (error instanceof ApiError) {
    if (error.status === 429) return 'failure_too_often';
    return error.status >= 500 ? 'failure_service' : undefined;
  }
  if (isUnconfirmed(error)) return 'failure_unconfirmed';
  if (isTimeout(error)) return 'failure_no_answer';
  return isWithoutAnswer(error) ? 'failure_unreachable' : undefined;
}
