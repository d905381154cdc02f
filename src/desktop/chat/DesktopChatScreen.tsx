import { useLocalSearchParams } from 'expo-router';
import { type ChatPlace, DesktopChatContent } from './DesktopChatContent';
import { DesktopWorkerNavigation } from './worker/DesktopWorkerNavigation';

/** These props are only set by a room's workspace. On the route they are missing. */
interface DesktopChatScreenProps extends ChatPlace {
  /** The session to show in place of the route's. */
  sessionIdOverride?: string;
}

/** The chat of one session. If the person opens a manager's worker, the worker's chat replaces it. */
export function DesktopChatScreen({ sessionIdOverride, ...chat }: DesktopChatScreenProps) {
  const route = useLocalSearchParams<{ sessionId?: string }>();
  const sessionId = sessionIdOverride || route.sessionId || '';
  return (
    // The key makes sure that the next session does not inherit state from the previous chat, such as an
    // open worker.
    <DesktopWorkerNavigation
      key={sessionId}
      renderSource={(openWorker) => (
        <DesktopChatContent {...chat} sessionId={sessionId} onOpenWorkerSession={openWorker} />
      )}
      renderWorker={(id) => <DesktopChatContent key={id} embedded hideHeader sessionId={id} />}
    />
  );
}
