import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { forgetDesktopCrashRecoverySession } from '@/desktop/window/place/crashRecovery';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import { useAuthStore } from '@/service/sign-in/authStore';
import { deleteSessionAndDrafts } from '@/sync/outbound/deleteSessionAndDrafts';

/** The sessions that were deleted in this window. The host may still list them for a moment. */
export const deletedSessionIds = new Set<string>();

/** Deletes a session. The next start does not open its page. Throws if the host refuses. */
export async function deleteDesktopSession(sessionId: string): Promise<void> {
  const accountId = useAuthStore.getState().user?.id ?? '';
  await deleteSessionAndDrafts(desktopAccountActions, accountId, sessionId);
  deletedSessionIds.add(sessionId);
  desktopShellWindowState.forgetSession(accountId, sessionId);
  forgetDesktopCrashRecoverySession(accountId, sessionId);
}
