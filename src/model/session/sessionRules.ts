import type { Session } from '@/model/session/session';

/** Where the service has not said who may, it is the session's own user. */
export const canManageSession = (
  session: Pick<Session, 'canManage' | 'userId'>,
  userId: string | null | undefined,
): boolean => session.canManage ?? (!!userId && session.userId === userId);

/** A named agent's session follows that agent's model until it is given one of its own. */
export const effectiveModelId = (
  session: Pick<Session, 'modelSource' | 'modelId' | 'agentDefaultModelId'>,
) => (session.modelSource === 'agent' ? session.agentDefaultModelId : session.modelId);
