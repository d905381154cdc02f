import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { forgetDesktopCrashRecoverySession } from '@/desktop/shell/place/crashRecovery';
import { desktopShellWindowState } from '@/desktop/shell/windowState/windowState';
import { useAuthStore } from '@/service/sign-in/authStore';

/** Deleted from this window. The host may take them from the list a moment later. */
export const deletedSessionIds = new Set<string>();

/** No start of the window leads to the session any more. */
export function forgetSessionPlace(sessionId: string): void {
  const accountId = useAuthStore.getState().user?.id ?? '';
  desktopShellWindowState.forgetSession(accountId, sessionId);
  forgetDesktopCrashRecoverySession(accountId, sessionId);
}

/** Settles when the host has accepted it. */
export async function deleteDesktopSession(sessionId: string): Promise<void> {
  await desktopAccountActions.deleteSession(sessionId, 'auto');
  deletedSessionIds.add(sessionId);
  forgetSessionPlace(sessionId);
}
