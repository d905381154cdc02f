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
/** This key is stored as long as the database's file has data that are to be deleted. */
const WIPING = 'vantorel:wiping';

let lastAccountId: string | undefined;

/**
 * Deletes an account's data when another account, or none, is signed in. Does so once for each change. Code
 * that starts work for a new account calls this first.
 */
export function wipeIfAccountChanged(): void {
  const left = lastAccountId;
  lastAccountId = useAuthStore.getState().user?.id;
  if (!left || left === lastAccountId) return;
  wipeAccount();
  // When the account signs in again, this phone is a new device to the service.
  void clearProfileDevices(left);
}

/** Runs as long as the app. The account may change while neither the main screens nor the sync run. */
export function watchAccountChanges(): () => void {
  wipeIfAccountChanged();
  return useAuthStore.subscribe(wipeIfAccountChanged);
}

async function emptyDatabase(clear: () => Promise<void>): Promise<void> {
  await Promise.all([clear(), setItem(WIPING, '1').catch(() => {})]);
  // On a full disk the file still has the data. The key then stays, and the next start empties the file.
  await db
    .save()
    .then(() => removeItem(WIPING))
    .catch(() => {});
}

/** Runs at the start of the app, which may have been closed before all data were deleted. */
export async function finishWipe(): Promise<void> {
  const wasWiping = await getItem(WIPING).catch(() => null);
  if (!wasWiping) return;
  const { user } = useAuthStore.getState();
  if (!user) wipeAccount();
  // An account has signed in since. Its records stay, and only those of others are erased.
  else await emptyDatabase(() => db.claimForAccount(user.id, { erases: true })).catch(() => {});
}

/**
 * Drafts, unsent messages and the files that were picked for them stay: the sign-out may have been forced,
 * and the user may sign in again.
 */
export function wipeAccount(): void {
  emptyDatabase(() => db.clearAll()).then(
    () => scheduleNativeBadgeSync(),
    (error) => console.warn('[db] clearing the account failed', error),
  );
  emptyAccountStores();
}

/** Runs after a sign-out by the user. If the database can't be emptied, deletes all the rest and fails. */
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

/** Runs when the cache version has changed: what any account has written under the old one is deleted. */
export async function resetPersonalCaches(): Promise<void> {
  await Promise.all([
    ...UNSENT_WRITING.map(({ clearAll }) => clearAll()),
    clearAllChatScrollPositions(),
    clearAllReasoningEffortPreferences(),
  ]);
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
