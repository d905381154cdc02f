import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { forgetDesktopCrashRecoverySession } from '@/desktop/window/place/crashRecovery';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import { useAuthStore } from '@/service/sign-in/authStore';
import { removeChatDraft } from '@/storage/documents/chatDrafts';
import { removeChatOutboundSession } from '@/storage/documents/chatOutbound';

/** Deleted from this window. The host may take them from the list a moment later. */
export const deletedSessionIds = new Set<string>();

/** Settles when the host has accepted it. No start leads to the session any more. */
export async function deleteDesktopSession(sessionId: string): Promise<void> {
  const accountId = useAuthStore.getState().user?.id ?? '';
  await desktopAccountActions.deleteSession(sessionId, 'auto');
  deletedSessionIds.add(sessionId);
  // Nothing else clears these for a draft, of whose deletion no engine hears.
  removeChatDraft(accountId, sessionId);
  removeChatOutboundSession(accountId, sessionId);
  desktopShellWindowState.forgetSession(accountId, sessionId);
  forgetDesktopCrashRecoverySession(accountId, sessionId);
}
