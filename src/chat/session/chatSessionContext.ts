import { createStore } from 'zustand/vanilla';
import type { Agent } from '@/model/agent/agent';
import { backoff } from '@/model/async/backoff';
import { currentOnly } from '@/model/async/currentOnly';
import { hasAnswered } from '@/model/failure/apiErrorStatus';
import type { RoomSessionBinding } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import { type Session, sessionSnapshotEqual } from '@/model/session/session';
import { putListedSession, sessionById, useSessionsStore } from '@/model/stores/sessionsStore';
import { isDiskFailure } from '@/platform/database/failures';
import { askUntilAnswered, FETCH_RETRY, isFinal } from './askUntilAnswered';

export interface ChatContextPorts {
  getSession(sessionId: string): Promise<Session>;
  getAgent(agentId: string): Promise<Agent | null>;
  getSessionBinding(sessionId: string): Promise<RoomSessionBinding | null>;
  /** The session's local record, even if no list shows the session. Null if it is deleted. */
  readStoredSession(sessionId: string): Promise<Session | null | undefined>;
  persistSession(session: Session): Promise<void>;
}

/** The room and the agent, for a chat that is shown inside a room (`rooms/workspace/`). */
export interface ChatWorkspace {
  workspaceRoomId?: string;
  workspaceAgentIdentityId?: string;
}

export interface ChatAddress extends ChatWorkspace {
  accountId: string;
  sessionId: string;
}

type Progress = 'loading' | 'ready' | 'failed';

export interface ChatSessionContext {
  session: Session | undefined;
  /** Why `session` is undefined. "missing" means that it is deleted, or belongs to another account. */
  sessionState: Progress | 'missing';
  /** The text to show for a session that is "missing" or "failed". */
  absenceText:
    | 'chat_not_found_hint'
    | 'machine_not_found_body'
    | 'chat_session_unreachable'
    | 'device_cannot_save'
    | 'failure_service';
  agentIdentityId: string | undefined;
  managedAgentProfile: Agent | null;
  managedAgentProfileState: Progress;
  roomSessionState: Progress;
  /** The session's link to a room. Undefined until it is known whether there is one. */
  linkedRoomBinding: RoomSessionBinding | null | undefined;
}

/**
 * When a room's agent is restarted, its session is deleted, and a moment later the room opens the next
 * one. Until then the deleted session stays on the screen.
 */
const SUCCESSOR_WAIT_MS = 5000;

/** How often a session that is in no list is read again, since no store reports its changes. */
const UNLISTED_POLL_MS = 2000;

function noneIfFinal(error: unknown): null {
  if (isFinal(error)) return null;
  throw error;
}

function textOf(failure: unknown): ChatSessionContext['absenceText'] {
  if (isDiskFailure(failure)) return 'device_cannot_save';
  return hasAnswered(failure) ? 'failure_service' : 'chat_session_unreachable';
}

/** The session's record, the named agent that answers in it, and the room that it is linked to. */
export function createChatSessionContext(
  { accountId, sessionId, workspaceRoomId, workspaceAgentIdentityId }: ChatAddress,
  ports: ChatContextPorts,
) {
  const listed = () => sessionById(sessionId);
  const about = (session: Session | undefined, sessionState: Progress | 'missing') => ({
    session,
    sessionState: session ? ('ready' as const) : sessionState,
    agentIdentityId: session?.agentIdentityId || workspaceAgentIdentityId,
  });
  const store = createStore<ChatSessionContext>(() => ({
    ...about(listed(), 'loading'),
    absenceText: 'chat_not_found_hint',
    managedAgentProfile: null,
    managedAgentProfileState: 'loading',
    roomSessionState: workspaceRoomId ? 'loading' : 'ready',
    linkedRoomBinding: undefined,
  }));
  const lookups = currentOnly();
  let nextLookup: ReturnType<typeof setTimeout> | undefined;
  let end = () => {};

  function show(session: Session | undefined, otherwise: Progress | 'missing' = 'loading'): void {
    if (session && sessionSnapshotEqual(session, store.getState().session)) return;
    store.setState(about(session, otherwise));
  }

  function stopLooking(): void {
    lookups.cancel();
    clearTimeout(nextLookup);
  }

  async function fetchAndStore(isCurrent: () => boolean): Promise<Session | null> {
    const session = await ports.getSession(sessionId).catch(noneIfFinal);
    if (session?.id !== sessionId || session.deletedAt) return null;
    // Sending, and the conversation's replica, need a stored record.
    if (isCurrent()) await ports.persistSession(session);
    return session;
  }

  async function lookUp(failures = 0): Promise<void> {
    stopLooking();
    if (listed()) return;
    const isCurrent = lookups.begin();
    try {
      const stored = await ports.readStoredSession(sessionId);
      if (!isCurrent()) return;
      const session = stored === undefined ? await fetchAndStore(isCurrent) : stored;
      if (!isCurrent()) return;
      if (!session && workspaceRoomId && store.getState().session && failures === 0) {
        nextLookup = setTimeout(() => lookUp(1), SUCCESSOR_WAIT_MS);
        return;
      }
      if (!session) store.setState({ absenceText: 'chat_not_found_hint' });
      show(session ?? undefined, 'missing');
      if (session) nextLookup = setTimeout(lookUp, UNLISTED_POLL_MS);
    } catch (error) {
      if (!isCurrent()) return;
      store.setState({ absenceText: textOf(error) });
      show(store.getState().session, 'failed');
      nextLookup = setTimeout(() => lookUp(failures + 1), backoff(failures, FETCH_RETRY));
    }
  }

  /** Repeats a request until it is answered, and stores the answer. The returned function stops this. */
  const ask = (
    question: (isWanted: () => boolean) => Promise<Partial<ChatSessionContext>>,
    failed: Partial<ChatSessionContext>,
  ) =>
    askUntilAnswered(
      question,
      (answer) => store.setState(answer),
      () => store.setState(failed),
    );

  function loadProfile([agentId]: readonly [string | undefined]) {
    const managedAgentProfileState = agentId ? 'loading' : 'ready';
    store.setState({ managedAgentProfile: null, managedAgentProfileState });
    if (!agentId) return;
    return ask(
      async () => ({
        managedAgentProfile: await ports.getAgent(agentId),
        managedAgentProfileState: 'ready',
      }),
      { managedAgentProfileState: 'failed' },
    );
  }

  /**
   * Loads whether this person may write in somebody else's session. The owner may have changed this since the session was
   * stored, and the service reports only the newest sessions again.
   */
  function loadRights([ownerId]: readonly [string | undefined]) {
    if (!ownerId || ownerId === accountId) return;
    return ask(async (isWanted) => {
      const { canManage = false, ...record } = await ports.getSession(sessionId);
      if (canManage === store.getState().session?.canManage) return {};
      const session = { ...record, canManage };
      if (isWanted()) await ports.persistSession(session);
      if (isWanted() && listed()) putListedSession(session);
      return {};
    }, {});
  }

  /** In a room, loads the session from the service and checks that it belongs to the expected agent. */
  async function checkRoomSession(isWanted: () => boolean): Promise<Partial<ChatSessionContext>> {
    if (!workspaceRoomId) return {};
    const session = await ports.getSession(sessionId);
    const isOtherAgents =
      workspaceAgentIdentityId && session.agentIdentityId !== workspaceAgentIdentityId;
    if (isOtherAgents || session.id !== sessionId) return { roomSessionState: 'failed' };
    if (isWanted()) await ports.persistSession(session);
    if (isWanted()) putListedSession(session);
    return { roomSessionState: 'ready' };
  }

  return {
    ...readable(store),

    start(): void {
      const isDraft = listed()?.localCreationState === 'draft';
      end = endAll(
        whenever(
          [useSessionsStore],
          () => [listed()],
          ([session]) => {
            if (session) store.setState(about(session, 'ready'));
            else void lookUp();
            return stopLooking;
          },
        ),
        whenever([store], () => [store.getState().agentIdentityId], loadProfile),
        whenever([store], () => [store.getState().session?.userId], loadRights),
        ask(checkRoomSession, { roomSessionState: 'failed' }),
        ask(
          async () => ({
            linkedRoomBinding: isDraft
              ? null
              : await ports.getSessionBinding(sessionId).catch(noneIfFinal),
          }),
          {},
        ),
      );
    },
    stop: () => end(),

    /** Looks for the session now. Never rejects. */
    reload(): Promise<void> {
      if (!store.getState().session) show(undefined);
      return lookUp();
    },
  };
}
