import type { Session } from '@/model/session/session';

/** If the service has not set `canManage`, only the user to whom the session belongs may manage it. */
export const canManageSession = (
  session: Pick<Session, 'canManage' | 'userId'>,
  userId: string | null | undefined,
): boolean => session.canManage ?? (!!userId && session.userId === userId);

/** A named agent's session uses the agent's model, until the person chooses a model for this session. */
export const effectiveModelId = (
  session: Pick<Session, 'modelSource' | 'modelId' | 'agentDefaultModelId'>,
) => (session.modelSource === 'agent' ? session.agentDefaultModelId : session.modelId);
