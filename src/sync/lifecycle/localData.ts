import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import { forgetListAnswers } from '@/model/account/listAnswers';
import { clearAgentListSnapshots } from '@/model/stores/agentListSnapshot';
import { useChatStore } from '@/model/stores/chatStore';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { clearRoomListSnapshots } from '@/model/stores/roomListSnapshot';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { cacheFolder } from '@/platform/files';
import { eraseOldValues, getItem, removeItem, setItem } from '@/platform/keyValue';
import { deletePickedCopies } from '@/platform/pickers/pickedCopies';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { clearProfileDevices } from '@/storage/documents/profileDevices';
import { clearAllReasoningEffortPreferences } from '@/storage/documents/reasoningEfforts';
import { clearAllChatScrollPositions } from '@/storage/documents/scrollPositions';
import { UNSENT_WRITING } from '@/storage/documents/unsentWriting';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { clearAllAttachmentPreviewCaches } from '@/sync/previews/attachmentPreviews';
import { getRelayManager } from '@/sync/relay/relayRegistry';

/** Cache folders with files that the user saves or shares outside the app. */
const FOLDERS = ['downloads', 'room-invitations'];
/** This key is stored while the database's file still has data that must be deleted. */
const WIPING = 'vantorel:wiping';

let lastAccountId: string | undefined;

/**
 * Deletes the data of the previous account if another account, or none, is signed in now. Code that starts
 * work for a new account calls this first.
 */
export function wipeIfAccountChanged(): void {
  const left = lastAccountId;
  lastAccountId = useAuthStore.getState().user?.id;
  if (!left || left === lastAccountId) return;
  wipeSyncedData();
  // The list of devices is outdated: if the account signs in again, the service adds this phone as a new one.
  void clearProfileDevices(left);
}

/** Runs until the app is closed, because the account can also change while the sync does not run. */
export function watchAccountChanges(): () => void {
  wipeIfAccountChanged();
  return useAuthStore.subscribe(wipeIfAccountChanged);
}

async function emptyDatabase(clear: () => Promise<void>): Promise<void> {
  await Promise.all([clear(), setItem(WIPING, '1').catch(() => {})]);
  // If the disk is full, the file still has the data. The key then stays, and the next start empties the file.
  await db
    .save()
    .then(() => removeItem(WIPING))
    .catch(() => {});
}

/** Runs at the start. If the app was closed before all data was deleted, deletes the rest. */
export async function finishWipe(): Promise<void> {
  const wasWiping = await getItem(WIPING).catch(() => null);
  if (!wasWiping) return;
  const { user } = useAuthStore.getState();
  if (!user) wipeSyncedData();
  // Somebody has signed in since then. Keeps the records of that account, and deletes all others.
  else await emptyDatabase(() => db.claimForAccount(user.id, { erases: true })).catch(() => {});
}

/**
 * Deletes everything that the service and the machines have sent. Drafts, unsent messages and the files that
 * were picked for them stay, because the sign-in may only have expired, and the user may sign in again.
 */
export function wipeSyncedData(): void {
  emptyDatabase(() => db.clearAll()).then(
    () => scheduleNativeBadgeSync(),
    (error) => console.warn('[db] clearing the account failed', error),
  );
  emptyAccountStores();
}

/**
 * Runs when the user signs out. Also deletes drafts and unsent messages. If the database can't be emptied,
 * deletes everything else and then fails.
 */
export async function clearAccountLocalData(accountId?: string | null): Promise<void> {
  getRelayManager()?.disconnectAll();
  const engine = getSyncEngine();
  const cleared = emptyDatabase(() => engine?.clearLocalData() ?? db.clearAll());
  if (accountId) clearAccountWritings(accountId);
  void deletePickedCopies();
  emptyAccountStores();
  await cleared.finally(eraseOldValues);
}

/** Deletes the drafts and unsent messages of one account. */
export function clearAccountWritings(accountId: string): void {
  for (const { clearAccount } of UNSENT_WRITING) clearAccount(accountId);
}

/**
 * Runs when the cache version has changed. Drafts and unsent messages stay, because they exist only on this
 * device.
 */
export async function resetPersonalCaches(): Promise<void> {
  await Promise.all([clearAllChatScrollPositions(), clearAllReasoningEffortPreferences()]);
  emptyPersonalStores();
}

function emptyPersonalStores(): void {
  clearAllAttachmentPreviewCaches().catch((error) =>
    console.warn('[previews] clearing the thumbnails failed', error),
  );
  for (const folder of FOLDERS) {
    cacheFolder(folder)
      .clear()
      .catch((error) => console.warn(`[files] clearing ${folder} failed`, error));
  }
  useChatStore.getState().clear();
  useSessionsStore.setState({
    sessions: [],
    previews: {},
    previewTimestamps: {},
    ownPreviews: {},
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
