import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import { ApiError } from '@/service/http/apiError';

const NETWORK_FAILURE =
  /network request failed|network ?error|failed to fetch|fetch failed|load failed|offline/i;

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
  if (!(error instanceof Error)) return undefined;
  if (isUnconfirmed(error)) return 'failure_unconfirmed';
  const isCancelled = error.name === 'AbortError' || /aborted|timeout/i.test(error.message);
  if (isCancelled) return 'failure_no_answer';
  return NETWORK_FAILURE.test(error.message) ? 'failure_unreachable' : undefined;
}
