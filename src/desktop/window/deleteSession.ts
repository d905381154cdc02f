import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { forgetDesktopCrashRecoverySession } from '@/desktop/window/place/crashRecovery';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import { useAuthStore } from '@/service/sign-in/authStore';
import { deleteSessionAndWords } from '@/sync/outbound/deleteSessionAndWords';

/** Deleted from this window. The host may take them from the list a moment later. */
export const deletedSessionIds = new Set<string>();

/** Settles when the host has accepted it. No start leads to the session any more. */
export async function deleteDesktopSession(sessionId: string): Promise<void> {
  const accountId = useAuthStore.getState().user?.id ?? '';
  await deleteSessionAndWords(desktopAccountActions, accountId, sessionId);
  deletedSessionIds.add(sessionId);
  desktopShellWindowState.forgetSession(accountId, sessionId);
  forgetDesktopCrashRecoverySession(accountId, sessionId);
}
