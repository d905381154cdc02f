import { useLocalSearchParams } from 'expo-router';
import { DesktopChatContent } from './DesktopChatContent';
import { DesktopWorkerNavigation } from './worker/DesktopWorkerNavigation';

export interface DesktopChatScreenProps {
  /** In place of the route's. */
  sessionIdOverride?: string;
  /** Whoever embeds it keeps clear of the top edge. */
  embedded?: boolean;
  hideHeader?: boolean;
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
