import type { Session } from '@/model/session/session';

/** When the service has not set `canManage`, only the session's own user may manage it. */
export const canManageSession = (
  session: Pick<Session, 'canManage' | 'userId'>,
  userId: string | null | undefined,
): boolean => session.canManage ?? (!!userId && session.userId === userId);

/** The session of a named agent uses that agent's model until it gets a model of its own. */
export const effectiveModelId = (
  session: Pick<Session, 'modelSource' | 'modelId' | 'agentDefaultModelId'>,
) => (session.modelSource === 'agent' ? session.agentDefaultModelId : session.modelId);
