import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import { forgetListAnswers } from '@/model/account/listAnswers';
import { useChatStore } from '@/model/stores/chatStore';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { clearAgentDraftAccount, clearAllAgentDrafts } from '@/storage/documents/agentDrafts';
import { clearAgentListSnapshots } from '@/storage/documents/agentListSnapshot';
import { clearAllChatDrafts, clearChatDraftAccount } from '@/storage/documents/chatDrafts';
import {
  clearAllChatOutboundMessages,
  clearChatOutboundAccount,
} from '@/storage/documents/chatOutbound';
import { clearAllFileDrafts, clearFileDraftAccount } from '@/storage/documents/fileDrafts';
import { clearAllReasoningEffortPreferences } from '@/storage/documents/reasoningEfforts';
import { clearAllRoomDrafts, clearRoomDraftAccount } from '@/storage/documents/roomDrafts';
import { clearRoomListSnapshots } from '@/storage/documents/roomListSnapshot';
import { clearAllChatScrollPositions } from '@/storage/documents/scrollPositions';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { clearAllAttachmentPreviewCaches } from '@/sync/previews/attachmentPreviews';
import { getRelayManager } from '@/sync/relay/relayRegistry';

let lastAccountId: string | undefined;

/**
 * What belongs to an account leaves the phone as soon as somebody else, or nobody, is signed in.
 * Acts once for each change, so whoever is about to work for a new account calls it first.
 */
export function wipeIfAccountChanged(): void {
  const left = lastAccountId;
  lastAccountId = useAuthStore.getState().user?.id;
  if (left && left !== lastAccountId) wipeAccount();
}

/** For as long as the app runs: the main screens, and the sync with them, may not be mounted. */
export function watchAccountChanges(): () => void {
  wipeIfAccountChanged();
  return useAuthStore.subscribe(wipeIfAccountChanged);
}

/** Drafts and unsent messages stay: the sign-out may have been forced, and the person be back. */
export function wipeAccount(): void {
  db.clearAll().then(
    () => scheduleNativeBadgeSync(),
    (error) => console.warn('[db] clearing the account failed', error),
  );
  emptyAccountStores();
}

/** After a sign-out that the person asked for. Fails with the database, but does all the rest. */
export async function clearAccountLocalData(accountId?: string | null): Promise<void> {
  getRelayManager()?.disconnectAll();
  const cleared = getSyncEngine()?.clearLocalData() ?? db.clearAll();
  if (accountId) clearAccountWritings(accountId);
  emptyAccountStores();
  await cleared;
}

/** Drafts and unsent messages, which are kept for each account apart. */
export function clearAccountWritings(accountId: string): void {
  clearChatDraftAccount(accountId);
  clearChatOutboundAccount(accountId);
  clearRoomDraftAccount(accountId);
  clearFileDraftAccount(accountId);
  clearAgentDraftAccount(accountId);
}

/** The service has begun a new epoch: nothing written for the old one fits, of any account. */
export async function resetPersonalCaches(): Promise<void> {
  await Promise.all([
    clearAllChatDrafts(),
    clearAllRoomDrafts(),
    clearAllFileDrafts(),
    clearAllAgentDrafts(),
    clearAllChatOutboundMessages(),
    clearAllChatScrollPositions(),
    clearAllReasoningEffortPreferences(),
  ]);
  emptyPersonalStores();
}

function emptyPersonalStores(): void {
  clearAllAttachmentPreviewCaches().catch((error) =>
    console.warn('[previews] clearing the thumbnails failed', error),
  );
  useChatStore.getState().clear();
  useSessionsStore.setState({
    sessions: [],
    access: {},
    previews: {},
    previewTimestamps: {},
    loading: true,
  });
  useProjectsStore.getState().setProjects([]);
}

function emptyAccountStores(): void {
  emptyPersonalStores();
  useMachinesStore.setState(useMachinesStore.getInitialState());
  forgetListAnswers();
  clearRoomListSnapshots();
  clearAgentListSnapshots();
}
