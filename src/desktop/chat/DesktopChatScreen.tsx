import { useLocalSearchParams } from 'expo-router';
import { type ChatPlace, DesktopChatContent } from './DesktopChatContent';
import { DesktopWorkerNavigation } from './worker/DesktopWorkerNavigation';

/** The route gives none of these; a room's workspace does. */
interface DesktopChatScreenProps extends ChatPlace {
  /** The session to show in place of the route's. */
  sessionIdOverride?: string;
}

/** The conversation with one agent, in a wide window. A manager's workers open in its place. */
export function DesktopChatScreen({ sessionIdOverride, ...chat }: DesktopChatScreenProps) {
  const route = useLocalSearchParams<{ sessionId?: string }>();
  const sessionId = sessionIdOverride || route.sessionId || '';
  return (
    // Nothing of one session's chat, nor a worker that is open in it, is handed on to the next.
    <DesktopWorkerNavigation
      key={sessionId}
      renderSource={(openWorker) => (
        <DesktopChatContent {...chat} sessionId={sessionId} onOpenWorkerSession={openWorker} />
      )}
      renderWorker={(id) => <DesktopChatContent key={id} embedded hideHeader sessionId={id} />}
    />
  );
}
