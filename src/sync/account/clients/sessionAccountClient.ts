import { readMember } from '@/model/read/answers';
import { readSession } from '@/model/read/readSession';
import type { Session } from '@/model/session/session';
import { hasValues } from '@/model/value/hasValues';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { makeChange } from '@/service/makeChange';

type NewSession = Pick<Session, 'machineId' | 'agentType' | 'workDir' | 'modelId'>;

export type SessionModelChange =
  | { modelId: string | null; modelSource: 'session' }
  /** Returns to the default model of the session's agent. */
  | { modelSource: 'agent' };

export type SessionUpdate = { title: string } | SessionModelChange;

/** Sessions at the service. The errors are those of `authApi`. */
export const sessionAccountClient = {
  async getSession(sessionId: string): Promise<Session> {
    return readMember(await authApi(apiPath`/sessions/index/${sessionId}`), 'session', readSession);
  },

  /**
   * Creates the session at the service immediately. `machineAccountClient.createSession` only makes a draft
   * session.
   */
  async createSession(body: NewSession): Promise<Session> {
    const answer = await authApi('/sessions', jsonRequest('POST', body));
    // With this state, lists show the session although it has no conversation yet.
    return { ...readMember(answer, 'session', readSession), localCreationState: 'created' };
  },

  async updateSession(sessionId: string, patch: SessionUpdate): Promise<void> {
    await makeChange(
      () => authApi(apiPath`/sessions/${sessionId}`, jsonRequest('PATCH', patch)),
      async () => hasValues(await sessionAccountClient.getSession(sessionId), patch),
    );
  },
};
