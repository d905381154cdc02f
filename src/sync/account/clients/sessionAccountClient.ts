import { readMember } from '@/model/read/answers';
import { readSession } from '@/model/read/readSession';

import type { Session } from '@/model/session/session';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { hasValues, makeChange } from '@/service/makeChange';

type NewSession = Pick<Session, 'machineId' | 'agentType' | 'workDir' | 'modelId'>;

export type SessionModelChange =
  | { modelId: string | null; modelSource: 'session' }
  /** Back to the default model of the session's agent. */
  | { modelSource: 'agent' };

export type SessionUpdate = { title: string } | SessionModelChange;

/** The service's index of sessions. Every failure is that of `authApi`. */
export const sessionAccountClient = {
  async getSession(sessionId: string): Promise<Session> {
    return readMember(await authApi(apiPath`/sessions/index/${sessionId}`), 'session', readSession);
  },

  /** Made at the service at once, unlike the draft that `machineAccountClient` launches. */
  async createSession(body: NewSession): Promise<Session> {
    return readMember(
      await authApi('/sessions', jsonRequest('POST', body)),
      'session',
      readSession,
    );
  },

  async updateSession(sessionId: string, patch: SessionUpdate): Promise<void> {
    await makeChange(
      () => authApi(apiPath`/sessions/${sessionId}`, jsonRequest('PATCH', patch)),
      async () => hasValues(await sessionAccountClient.getSession(sessionId), patch),
    );
  },
};
