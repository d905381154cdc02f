import { unlessGone } from '@/model/failure/apiErrorStatus';
import { readMember } from '@/model/read/answers';
import { readSession } from '@/model/read/readSession';
import { apiPath } from '@/service/http/apiRequests';
import type { ReadCall } from '@/service/http/httpClient';

/** Whether the service has deleted the session, or doesn't know it. Fails if the service doesn't answer. */
export async function isSessionDeleted(api: ReadCall, sessionId: string): Promise<boolean> {
  const answer = await api(apiPath`/sessions/index/${sessionId}`).catch(unlessGone);
  return !answer || !!readMember(answer, 'session', readSession).deletedAt;
}
