import { isManagerWorkerSession } from '@/model/session/sessionList';

/** A worker's session is its manager's to look after. */
export const getChatHeaderActionIds = (sessionId: string): 'details'[] =>
  isManagerWorkerSession({ id: sessionId }) ? [] : ['details'];
