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

/** Files of machines and rooms on their way out of the app. */
const FOLDERS = ['downloads', 'room-invitations'];
/** Lies in the key-value store until the database's file is empty. */
const WIPING = 'vantorel:wiping';

let lastAccountId: string | undefined;

/**
 * What belongs to an account leaves the phone as soon as somebody else, or nobody, is signed in.
 * Acts once for each change, so whoever is about to work for a new account calls it first.
 */
export function wipeIfAccountChanged(): void {
  const left = lastAccountId;
  lastAccountId = useAuthStore.getState().user?.id;
  if (!left || left === lastAccountId) return;
  wipeAccount();
  // One that comes back is another device to the service.
  void clearProfileDevices(left);
}

/** For as long as the app runs: the main screens, and the sync with them, may not be mounted. */
export function watchAccountChanges(): () => void {
  wipeIfAccountChanged();
  return useAuthStore.subscribe(wipeIfAccountChanged);
}

async function emptyDatabase(clear: () => Promise<void>): Promise<void> {
  await Promise.all([clear(), setItem(WIPING, '1').catch(() => {})]);
  // On a full disk the file still has everything, and the next start finds it.
  await db
    .save()
    .then(() => removeItem(WIPING))
    .catch(() => {});
}

/** For the start of the app, which may have been closed in the middle of it. */
export async function finishWipe(): Promise<void> {
  const wasWiping = await getItem(WIPING).catch(() => null);
  if (!wasWiping) return;
  const { user } = useAuthStore.getState();
  if (!user) wipeAccount();
  // Somebody else has signed in since, whose records stay.
  else await emptyDatabase(() => db.claimForAccount(user.id, { erases: true })).catch(() => {});
}

/**
 * Drafts, unsent messages and the files that were picked for them stay: the sign-out may have been forced,
 * and the person be back.
 */
export function wipeAccount(): void {
  emptyDatabase(() => db.clearAll()).then(
    () => scheduleNativeBadgeSync(),
    (error) => console.warn('[db] clearing the account failed', error),
  );
  emptyAccountStores();
}

/** After a sign-out that the person asked for. Fails with the database, but does all the rest. */
export async function clearAccountLocalData(accountId?: string | null): Promise<void> {
  getRelayManager()?.disconnectAll();
  const engine = getSyncEngine();
  const cleared = emptyDatabase(() => engine?.clearLocalData() ?? db.clearAll());
  if (accountId) clearAccountWritings(accountId);
  void deletePickedCopies();
  emptyAccountStores();
  await cleared.finally(eraseOldValues);
}

/** Drafts and unsent messages, which are kept for each account apart. */
export function clearAccountWritings(accountId: string): void {
  for (const { clearAccount } of UNSENT_WRITING) clearAccount(accountId);
}

/** The service has begun a new epoch: nothing written for the old one fits, of any account. */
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
