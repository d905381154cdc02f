import type { AccountList } from '@/model/account/listAnswers';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import type { MachineStatus } from '@/model/machine/machineStatus';
import type { ChatQueueSnapshot } from '@/model/message/chatMessage';
import type { Project } from '@/model/project/project';
import type { Session, SessionActivity, SessionReport } from '@/model/session/session';
import type { MachineUpgradeEvent } from '@/model/stores/machinesStore';
import type { ApiCall } from '@/service/http/httpClient';
import type { db } from '@/storage/database/db';

/** What the engine uses of the local database. */
export type SyncIndexStore = Pick<
  typeof db,
  | 'getSessions'
  | 'getSession'
  | 'getSessionSyncTargets'
  | 'getSessionSyncTarget'
  | 'getWorkingSessionIds'
  | 'getSessionIdsWithUnsentReadMark'
  | 'getSessionIdsOfOtherMachines'
  | 'getOldestSessionUpdate'
  | 'claimForAccount'
  | 'repairSessions'
  | 'changeSessions'
  | 'removeSessions'
  | 'getSessionDeletion'
  | 'getPendingSessionDeletions'
  | 'putSessionDeletion'
  | 'withdrawSessionDeletions'
  | 'confirmSessionDeletions'
  | 'getSessionSyncCursor'
  | 'setSessionSyncCursor'
  | 'getSessionBackfillComplete'
  | 'setSessionBackfillComplete'
  | 'getSessionBackfillCursor'
  | 'setSessionBackfillCursor'
  | 'getSyncCacheVersion'
  | 'setSyncCacheVersion'
  | 'resetPersonalData'
  | 'clearAll'
  | 'getProjects'
  | 'putProjects'
  | 'getMachines'
  | 'putMachines'
  | 'updateMachineStatus'
  | 'updateMachineAgents'
>;

/** Through these the engine reports changes. It does not write to the stores of the screens itself. */
export interface SyncChangeHandlers {
  /** The whole visible list. */
  onSessionsChange(sessions: Session[]): void;
  onSessionUpdate(session: Session): void;
  onSessionBatchUpdate(sessions: Session[]): void;
  /** The session's new activity, before it is stored. The session need not be listed. */
  onSessionActivity(sessionId: string, activity: SessionActivity | null): void;
  /** As the service sent them, with the fields that the database does not keep. */
  onSessionsReported(reports: readonly SessionReport[]): void;
  /** Records of some sessions have changed, listed or not. */
  onSessionIndexTargetChange(): void;
  /** The session is gone for good, and with it everything that belongs to it. */
  onSessionDelete(sessionId: string, deletionRevision?: number): void;
  /** The machine or project of these sessions left the account. They may come back with it. */
  onSessionsDropped(sessionIds: string[]): void;
  onMachinesChange(machines: Machine[]): void;
  onMachineRemoved(machineId: string): void;
  onMachineStatus(machineId: string, online: boolean, status: MachineStatus): void;
  /** Only the types are known. */
  onMachineAgentList(machineId: string, agentList: string[]): void;
  onMachineAgents(machineId: string, agentList: string[], agents: MachineAgentInfo[]): void;
  onUpgradeEvent(event: MachineUpgradeEvent): void;
  onProjectsChange(projects: Project[]): void;
  onSessionQueueUpdate(sessionId: string, queue: ChatQueueSnapshot): void;
  /** The service's list was stored, or has not come. */
  onListAnswer(list: AccountList, answer: 'failed' | 'answered'): void;
  /** A pass over the lists of the service begins and ends. */
  onSyncStart(): void;
  onSyncEnd(): void;
}

export interface SyncEngineOptions {
  store: SyncIndexStore;
  api: ApiCall;
  onChange: SyncChangeHandlers;
  /** Local data of another account is dropped at the start. */
  accountId: string;
  /** The account's projects as they are on screen, with what the database does not keep of them. */
  shownProjects?: readonly Project[];
  /** Local data that was built under another version is dropped at the start. */
  cacheVersion?: string;
  /** Failed work is repeated only while the app is in front. Its return to the front starts a pass. */
  isInFront(): boolean;
  /** Deletes the personal data outside the database, such as drafts. */
  onPersonalDataReset?(): Promise<void>;
}
