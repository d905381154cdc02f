import type { Session } from '@/model/session/session';
import { hasSessionUnread } from '@/model/session/sessionList';
import { useSessionsStore } from '@/model/stores/sessionsStore';

const LONGEST_WAIT_MS = 60_000;

/**
 * Call this when the person leaves a conversation that they have read up to the revision `readTo`. The session's
 * record counts a new reply a moment after the conversation has shown it. `markRead` is called if the record counts
 * such a reply only now, because otherwise a reply that the person has seen would be unread.
 */
export function readLateCounts(
  sessionId: string,
  readTo: number,
  markRead: (session: Session) => void,
): void {
  let end = () => {};
  function check(): void {
    const session = useSessionsStore.getState().sessions.find(({ id }) => id === sessionId);
    if (session && (session.bodyRevision ?? 0) < readTo) return;
    end();
    // A later revision has something that the person has not seen.
    const isRead = session?.bodyRevision === readTo && !session.userState?.manualUnread;
    if (isRead && hasSessionUnread(session)) markRead(session);
  }
  const unsubscribe = useSessionsStore.subscribe(check);
  const timer = setTimeout(unsubscribe, LONGEST_WAIT_MS);
  end = () => {
    clearTimeout(timer);
    unsubscribe();
  };
  check();
}
