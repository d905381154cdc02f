import { createStore } from 'zustand/vanilla';
import type { OpenWork } from '@/chat/ending/conversationEnd';
import type { PlainMessageKey } from '@/i18n/keys';
import { currentOnly } from '@/model/async/currentOnly';
import { errorMessage } from '@/model/failure/errorMessage';
import type { RoomMember } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';
import { ownValue } from '@/model/value/ownValue';
import { randomUUID } from '@/platform/crypto';
import { UNKNOWN_RESULT } from '@/rooms/agents/managedBinding';
import {
  AGENT_ACTION_FAILURES,
  type AskedAgent,
  type ParticipationAction,
  stopFailure,
} from '@/rooms/agents/participation/actionTexts';
import { shownRunId } from '@/rooms/agents/participation/agentRun';
import type { Panel } from '@/rooms/agents/participation/snapshotLoader';
import type { DesktopRoomAgentTarget, restartDesktopRoomAgent } from './desktopRoomAgentPort';

export interface RoomAgentActionsState {
  /** The action that waits for the person's confirmation. */
  toConfirm: (AskedAgent & { action: ParticipationAction }) | null;
  busy: ParticipationAction | null;
  /** Why the last action failed, as a short code. */
  error: string | null;
  /** Whether the failed action can be repeated. */
  canRetry: boolean;
  /**
   * Whether the outcome of the last action is unknown. Then only this action may be repeated, and no other
   * action may begin.
   */
  isBlocked: boolean;
}

export interface RoomAgentActionPorts {
  restart: typeof restartDesktopRoomAgent;
  /** Removes the agent, whose work then ends. */
  remove(target: PendingAction['target'], agent: RoomMember): Promise<void>;
  stop(session: Session, runId: string | undefined): Promise<void>;
  /** Returns what the action ends besides the agent's conversation. */
  workEndedBy(action: ParticipationAction, agent: RoomMember): Promise<OpenWork>;
  /** Called if an action has failed after the panel was closed. */
  tellFailure(action: ParticipationAction, failure: PlainMessageKey): void;
  onBusy(isBusy: boolean): void;
  onRestarted(previousSessionId: string, session: Session): void;
  onRemoved(): void;
}

interface PendingAction {
  action: 'restart' | 'remove';
  target: DesktopRoomAgentTarget & { operationId: string };
  member: RoomMember;
}

/** After these failures nothing has changed, so any action may follow. */
const REFUSALS = new Set([
  'room_agent_busy',
  'room_agent_session_running',
  'room_agent_machine_offline',
  'room_agent_binding_unavailable',
  'account_changed',
]);

function lateFailure(code: string): PlainMessageKey {
  const fallback = REFUSALS.has(code) ? 'spaces_manage_action_failed' : 'failure_unconfirmed';
  return ownValue(AGENT_ACTION_FAILURES, code) ?? fallback;
}

/**
 * Stops, restarts and removes the person's own agent in a room. Each action needs a confirmation, and one
 * runs at a time.
 *
 *     at rest ──confirm──▶ busy ──done or refused──▶ at rest
 *                          │  ▲
 *       outcome is unknown ▼  │ retry: the same operation
 *                        blocked
 *
 * A refused restart or removal can be retried too.
 */
export function createRoomAgentActions(
  { loader, isCurrent, canManage }: Panel,
  ports: RoomAgentActionPorts,
) {
  const store = createStore<RoomAgentActionsState>()(() => ({
    toConfirm: null,
    busy: null,
    error: null,
    canRetry: false,
    isBlocked: false,
  }));
  const { getState, setState } = store;
  const runs = currentOnly(isCurrent);
  const questions = currentOnly(isCurrent);
  /** The agent about which the person was asked. */
  let asked: (Pick<PendingAction, 'member'> & { target: DesktopRoomAgentTarget }) | null = null;
  /** The run that the panel showed when the person was asked for the confirmation. */
  let runId: string | undefined;
  let pending: PendingAction | null = null;

  function setBusy(busy: ParticipationAction | null): void {
    ports.onBusy(!!busy);
    setState({ busy });
  }

  async function act({ action, target, member }: PendingAction): Promise<void> {
    if (action === 'remove') return ports.remove(target, member);
    const session = await ports.restart(target);
    if (isCurrent()) ports.onRestarted(target.sessionId, session);
  }

  async function run(): Promise<void> {
    const work = pending;
    if (!work || getState().busy || !isCurrent()) return;
    const isWanted = runs.begin();
    setBusy(work.action);
    setState({ error: null, canRetry: false });
    const failure = await act(work).then(
      () => null,
      (error) => errorMessage(error) || UNKNOWN_RESULT,
    );
    if (failure && !isCurrent()) ports.tellFailure(work.action, lateFailure(failure));
    if (!isWanted()) return;
    if (failure) {
      setState({ error: failure, canRetry: true, isBlocked: !REFUSALS.has(failure) });
    } else {
      pending = null;
      setState({ isBlocked: false });
    }
    const isRemoved = !failure && work.action === 'remove';
    if (!isRemoved) await loader.refresh();
    if (!isWanted()) return;
    setBusy(null);
    // Called last, because this may close the page, which stays open while an action is running.
    if (isRemoved) ports.onRemoved();
  }

  async function stop(sessionId: string): Promise<void> {
    const { data } = loader.getState();
    if (data?.session.id !== sessionId || !isCurrent()) return;
    const isWanted = runs.begin();
    setBusy('stop');
    const error = await ports.stop(data.session, runId).then(() => null, errorMessage);
    // The agent may still be working.
    if (error && !isCurrent()) ports.tellFailure('stop', stopFailure(error));
    if (!isWanted()) return;
    setState({ error });
    if (!error) await loader.refresh();
    if (isWanted()) setBusy(null);
  }

  return {
    ...readable(store),

    async ask(action: ParticipationAction): Promise<void> {
      const { data } = loader.getState();
      const mayAsk = () => !getState().isBlocked && isCurrent() && canManage();
      if (!data || !mayAsk()) return;
      const isWanted = questions.begin();
      const openWork = await ports.workEndedBy(action, data.member);
      if (!isWanted() || !mayAsk()) return;
      const { room, agent, member, binding, session } = data;
      asked = {
        member,
        target: {
          roomId: room.id,
          agentIdentityId: agent.id,
          memberId: member.id,
          bindingId: binding.id,
          sessionId: session.id,
        },
      };
      runId = shownRunId(session);
      setState({ toConfirm: { action, agent, room, openWork } });
    },

    cancel: () => setState({ toConfirm: null }),

    async confirm(): Promise<void> {
      const { toConfirm, isBlocked } = getState();
      setState({ toConfirm: null });
      if (!toConfirm || !asked || isBlocked || !canManage()) return;
      // A new action replaces the one that was refused, and clears its failure.
      setState({ error: null, canRetry: false });
      pending = null;
      if (toConfirm.action === 'stop') return stop(asked.target.sessionId);
      pending = {
        action: toConfirm.action,
        member: asked.member,
        target: { ...asked.target, operationId: randomUUID() },
      };
      await run();
    },

    retry: run,
  };
}
