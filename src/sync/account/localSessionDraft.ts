import { keyedQueue } from '@/model/async/keyedQueue';
import { singleFlight } from '@/model/async/singleFlight';
import { readSessionLaunch } from '@/model/read/readSessionLaunch';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { serviceNowText } from '@/service/http/serviceClock';

/**
 * Thrown if a draft session can never be created: the person has deleted it, or the service has answered with another
 * session.
 */
export class SessionUnavailableError extends Error {}

/** What the service needs to create the session of a draft. */
type LocalSessionCreateInput = ReturnType<typeof localSessionCreateInput>;

export interface LocalSessionPromoterDependencies {
  /** Returns the stored session, or undefined if it was deleted. */
  read(sessionId: string): Promise<Session | undefined>;
  /** Creates the session at the service under this id. A repeated call returns the same session. */
  create(sessionId: string, input: LocalSessionCreateInput): Promise<Session>;
  persist(session: Session): Promise<void>;
  publish(session: Session): void;
  /** The id of the signed-in account; empty if nobody is signed in. */
  accountId(): string;
}

/**
 * One queue for each session. Code that reads a draft session and then changes it does both in one task of
 * the queue. So a pin, a deletion and the end of a promotion (see `createLocalSessionPromoter`) can't undo
 * each other.
 */
export const draftQueue = keyedQueue();

/**
 * Builds a draft session, which exists only on this phone. Its chat can be opened at once, even offline. It gets the
 * service's time, because lists sort it among sessions whose times come from the service.
 */
export function buildLocalSessionDraft(
  input: SessionLaunchPayload,
  userId: string,
  id: string,
  createdAt = serviceNowText(),
): Session {
  if (!userId || !input.machineId.trim() || !input.workDir.trim()) {
    throw new Error('project_context_required');
  }
  return {
    ...input,
    id,
    userId,
    localCreationState: 'draft',
    agentSessionId: null,
    modelSource: 'session',
    title: input.title ?? '',
    status: 'active',
    bodyStorageMode: 'machine_local',
    localReady: false,
    bodyRevision: 0,
    indexRevision: 0,
    createdAt,
    updatedAt: createdAt,
    lastActivityAt: createdAt,
    canManage: true,
  };
}

/**
 * The user's choices for a session that was created on this device. If the session is lost, it can be
 * created again from them.
 */
export const draftOriginOf = (session: Session): SessionLaunchPayload | undefined =>
  session.localCreationState && readSessionLaunch(session);

/** Fields that are undefined here are left out of the request. */
export const localSessionCreateInput = (draft: Session) => ({
  title: draft.title || undefined,
  machineId: draft.machineId,
  agentType: draft.agentType,
  workDir: draft.workDir,
  modelId: draft.modelId ?? undefined,
  sessionMode: draft.sessionMode ?? 'standard',
  managerConfig: draft.managerConfig ?? undefined,
  managerDefaultWorkerAgentType: draft.managerDefaultWorkerAgentType,
  managerDefaultWorkerModelId: draft.managerDefaultWorkerModelId,
});

/**
 * Returns the function that promotes a draft session: creates it at the service. If the session exists there
 * already, the function settles at once. Several calls for the same session share one request.
 *
 * While the service creates the session, the user may change or delete the draft, or sign out. So the draft
 * and the account are checked again after each wait.
 */
export function createLocalSessionPromoter({
  read,
  create,
  persist,
  publish,
  accountId,
}: LocalSessionPromoterDependencies): (sessionId: string) => Promise<void> {
  return singleFlight(async (sessionId: string) => {
    const draft = await read(sessionId);
    if (!draft) throw new SessionUnavailableError('Session is unavailable');
    // The service has this session. It may be a colleague's, in which this person may write.
    if (draft.localCreationState !== 'draft') return;
    // Without a signed-in owner, the errors below are no `SessionUnavailableError`: after the next sign-in, another
    // call can still create the session.
    const isOwnerSignedIn = () => accountId() === draft.userId;
    if (!isOwnerSignedIn()) throw new Error('Account changed');

    const created = await create(sessionId, localSessionCreateInput(draft));
    if (created.id !== sessionId || created.userId !== draft.userId) {
      throw new SessionUnavailableError('Session creation identity mismatch');
    }

    await draftQueue.run(sessionId, async () => {
      if (!isOwnerSignedIn()) throw new Error('Account changed');
      const local = await read(sessionId);
      if (!local || local.deletedAt) throw new SessionUnavailableError('Session was deleted');
      const session = promoted(local, created);
      await persist(session);
      const isStillHeld = await read(sessionId);
      if (!isOwnerSignedIn()) throw new Error('Session is unavailable');
      if (!isStillHeld) throw new SessionUnavailableError('Session is unavailable');
      publish(session);
    });
  }, String);
}

/** Merges the two records. Local values win, except null, which stands for a missing value. */
function promoted(local: Session, created: Session): Session {
  const known = Object.fromEntries(Object.entries(local).filter(([, value]) => value != null));
  return { ...local, ...created, ...known, localCreationState: 'created' };
}
