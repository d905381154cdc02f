import { keyedQueue } from '@/model/async/keyedQueue';
import { singleFlight } from '@/model/async/singleFlight';
import { readSessionLaunch } from '@/model/read/readSessionLaunch';
import type { Session, SessionUserState } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';

/** What the service needs to make a draft a session of its own. */
type LocalSessionCreateInput = ReturnType<typeof localSessionCreateInput>;

export interface LocalSessionPromoterDependencies {
  /** The local record; nothing when the session is gone. */
  read(sessionId: string): Promise<Session | undefined>;
  /** Creates the session at the service under this id. A repeat gives the same record. */
  create(sessionId: string, input: LocalSessionCreateInput): Promise<Session>;
  persist(session: Session): Promise<void>;
  publish(session: Session): void;
  /** Who is signed in at this moment; empty for nobody. */
  accountId(): string;
}

/**
 * Whoever reads a draft in order to change it does both in the session's turn here. A pin, a deletion
 * and the end of a promotion can then never undo each other.
 */
export const draftTurns = keyedQueue();

/** A session that only this phone knows, so that its chat opens at once and offline. */
export function buildLocalSessionDraft(
  input: SessionLaunchPayload,
  userId: string,
  id: string,
  createdAt = new Date().toISOString(),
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

/** What a session that was made on this device can be made from again. */
export const draftOriginOf = (session: Session): SessionLaunchPayload | undefined =>
  session.localCreationState && readSessionLaunch(session);

/** A draft can be pinned and marked unread; it has nothing to read yet. */
export function withDraftUserState(
  draft: Session,
  { pinned, manualUnread }: { pinned?: boolean; manualUnread?: boolean },
): Session {
  const now = new Date().toISOString();
  const userState: SessionUserState = {
    userId: draft.userId,
    sessionId: draft.id,
    lastReadAt: null,
    manualUnread: false,
    pinnedAt: null,
    ...draft.userState,
    ...(pinned !== undefined && { pinnedAt: pinned ? now : null }),
    ...(manualUnread !== undefined && { manualUnread }),
    updatedAt: now,
  };
  return { ...draft, userState };
}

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
 * Gives the operation that settles once a session exists at the service: draft ──▶ created, one way.
 * Callers of one session share one promotion. While the service is asked, the person may change or
 * delete the draft, or sign out; so everything is looked at again after each wait.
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
    if (!draft) throw new Error('Session is unavailable');
    const isOwnerSignedIn = () => accountId() === draft.userId;
    if (!isOwnerSignedIn()) throw new Error('Account changed');
    if (draft.localCreationState !== 'draft') return;

    const created = await create(sessionId, localSessionCreateInput(draft));
    if (created.id !== sessionId || created.userId !== draft.userId) {
      throw new Error('Session creation identity mismatch');
    }

    await draftTurns.run(sessionId, async () => {
      if (!isOwnerSignedIn()) throw new Error('Account changed');
      const local = await read(sessionId);
      if (!local || local.deletedAt) throw new Error('Session was deleted');
      const session = promoted(local, created);
      await persist(session);
      const isStillHeld = await read(sessionId);
      if (!isStillHeld || !isOwnerSignedIn()) throw new Error('Session is unavailable');
      publish(session);
    });
  }, String);
}

/** The local values win. A stored record has null for what it lacks, and there the service's stand. */
function promoted(local: Session, created: Session): Session {
  const known = Object.fromEntries(Object.entries(local).filter(([, value]) => value != null));
  return { ...local, ...created, ...known, localCreationState: 'created' };
}
