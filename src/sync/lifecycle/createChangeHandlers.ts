import { scheduleNativeBadgeSync } from '@/model/badgeRequests';
import { reportLog } from '@/model/logReport';
import { getSessionLiveActivity, type Session } from '@/model/session';
import { useChatStore } from '@/model/stores/chatStore';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { removeChatDraft } from '@/storage/chatDrafts';
import { markChatOutboundSessionDeleted, removeChatOutboundSession } from '@/storage/chatOutbound';
import { db } from '@/storage/db';
import { personalSessionBodyStore } from '@/storage/personalSessionBodyStore';
import type { SyncChangeHandlers } from '@/sync/engine/syncTypes';
import { publishPersonalBodyReplicaTargetChange } from '@/sync/replica/bodyReplicaSignals';

const sessions = useSessionsStore.getState;
const machines = useMachinesStore.getState;
const chat = useChatStore.getState;

/** Carries what the engine finds to the stores of the screens and to the account's caches. */
export const createChangeHandlers = (accountId: string): SyncChangeHandlers => ({
  onSyncStart: () => sessions().setServerSyncing(true),
  onSyncEnd: () => sessions().setServerSyncing(false),

  onSessionsChange(list) {
    sessions().setSessions(list);
    showRunOfOpenChat(list);
  },
  onSessionBatchUpdate(list) {
    sessions().upsertSessions(list);
    showRunOfOpenChat(list);
  },
  onSessionUpdate(session) {
    const before = sessions().sessions.find(({ id }) => id === session.id)?.userState;
    sessions().upsertSession(session);
    const { lastReadAt, manualUnread } = session.userState ?? {};
    if (before?.lastReadAt !== lastReadAt || before?.manualUnread !== manualUnread) {
      scheduleNativeBadgeSync();
    }
    showRunOfOpenChat([session]);
  },
  onSessionsReported: (reports) => sessions().noteAccess(reports),
  onSessionIndexTargetChange: publishPersonalBodyReplicaTargetChange,
  onSessionDelete(sessionId, deletionRevision) {
    markChatOutboundSessionDeleted(sessionId);
    sessions().removeSession(sessionId);
    personalSessionBodyStore
      .markDeleted(accountId, sessionId, deletionRevision ?? 0)
      .catch(() => {});
    removeChatOutboundSession(accountId, sessionId);
    removeChatDraft(accountId, sessionId);
    closeChat([sessionId]);
  },
  // Drafts and unsent messages stay: one false list is enough for this, and nobody else has them.
  onSessionsDropped(sessionIds) {
    personalSessionBodyStore.removeSessions(accountId, sessionIds).catch(() => {});
    closeChat(sessionIds);
  },
  onSessionQueueUpdate(sessionId, queue) {
    if (chat().sessionId === sessionId) chat().setQueue(queue);
  },

  onMachinesChange: (list) => machines().setMachines(list),
  onMachinesRemoteResolved: () => machines().setRemoteResolved(true),
  onMachineRemoved(machineId) {
    db.markMachineAgentsUnavailable(accountId, machineId).catch(() => {});
  },
  onMachineStatus: (...status) => machines().updateMachineStatus(...status),
  onMachineAgentList: (...list) => machines().updateMachineAgentList(...list),
  onMachineAgents: (...agents) => machines().updateMachineAgents(...agents),
  onUpgradeEvent: (event) => machines().handleUpgradeEvent(event),

  onProjectsChange: (list) => useProjectsStore.getState().setProjects(list),
});

function closeChat(sessionIds: readonly string[]): void {
  if (sessionIds.some((id) => id === chat().sessionId)) chat().clear();
}

function showRunOfOpenChat(changed: Session[]): void {
  const session = changed.find(({ id }) => id === chat().sessionId);
  if (!session) return;
  const live = getSessionLiveActivity(session);
  const { runPhase, currentRunId } = chat();
  chat().restoreRunPhase(live);
  if (chat().runPhase === runPhase && chat().currentRunId === currentRunId) return;
  const short = (id?: string | null) => id?.slice(0, 8) ?? '-';
  console.log(
    `[sync:activity] sessionId=${short(session.id)} ${runPhase}/${short(currentRunId)} → ${live?.runPhase ?? null}/${short(live?.runId)}`,
  );
  reportLog({
    level: 'info',
    userId: session.userId,
    sessionId: session.id,
    wsEvent: 'restoreRunPhase',
    metadata: { liveActivity: live, before: { runPhase, currentRunId } },
  });
}
