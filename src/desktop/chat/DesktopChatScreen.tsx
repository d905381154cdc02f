import { useLocalSearchParams } from 'expo-router';
import { type ChatPlace, DesktopChatContent } from './DesktopChatContent';
import { DesktopWorkerNavigation } from './worker/DesktopWorkerNavigation';

/** Only a room's workspace sets these props. The route passes none. */
interface DesktopChatScreenProps extends ChatPlace {
  /** This session is shown instead of the one that the route names. */
  sessionIdOverride?: string;
}

/** The chat of one session. From a manager's chat, a worker's chat can be opened above it. */
export function DesktopChatScreen({ sessionIdOverride, ...chat }: DesktopChatScreenProps) {
  const route = useLocalSearchParams<{ sessionId?: string }>();
  const sessionId = sessionIdOverride || route.sessionId || '';
  return (
    // The key makes sure that the next session does not inherit state from the previous chat, such as an
    // open worker.
    <DesktopWorkerNavigation
      key={sessionId}
      managerId={sessionId}
      renderSource={(openWorker) => (
        <DesktopChatContent {...chat} sessionId={sessionId} onOpenWorkerSession={openWorker} />
      )}
      renderWorker={(id) => <DesktopChatContent key={id} embedded hideHeader sessionId={id} />}
    />
  );
}
