import { useLocalSearchParams } from 'expo-router';
import { type ChatPlace, DesktopChatContent } from './DesktopChatContent';
import { DesktopWorkerNavigation } from './worker/DesktopWorkerNavigation';

/** Only a room's workspace passes these props, not the route. */
interface DesktopChatScreenProps extends ChatPlace {
  /** The session to show in place of the route's. */
  sessionIdOverride?: string;
}

/** The chat of one session. A manager's workers open in its place. */
export function DesktopChatScreen({ sessionIdOverride, ...chat }: DesktopChatScreenProps) {
  const route = useLocalSearchParams<{ sessionId?: string }>();
  const sessionId = sessionIdOverride || route.sessionId || '';
  return (
    // With a new key, the next session inherits nothing of the previous chat, such as an open worker.
    <DesktopWorkerNavigation
      key={sessionId}
      renderSource={(openWorker) => (
        <DesktopChatContent {...chat} sessionId={sessionId} onOpenWorkerSession={openWorker} />
      )}
      renderWorker={(id) => <DesktopChatContent key={id} embedded hideHeader sessionId={id} />}
    />
  );
}
