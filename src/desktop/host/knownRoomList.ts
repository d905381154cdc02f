import { subscribeHostEvents } from '@/desktop/host/events';
import { DesktopHostError } from '@/platform/desktopHost/call';

/** The accounts whose list of rooms the service has told since this page began. */
const known = new Set<string>();

subscribeHostEvents(({ type, accountId, value }) => {
  const isList = type === 'room-revision' && (value as { roomId: string | null }).roomId === null;
  if (isList && accountId) known.add(accountId);
});

const PATIENCE_MS = 15_000;

/** An empty database says nothing of an account before its first list has come. */
export function roomListIsKnown(accountId: string): Promise<void> {
  if (known.has(accountId)) return Promise.resolve();
  return new Promise((resolve, reject) => {
    const unsubscribe = subscribeHostEvents(() => {
      if (!known.has(accountId)) return;
      end();
      resolve();
    });
    const timer = setTimeout(() => {
      end();
      reject(new DesktopHostError('NETWORK_UNAVAILABLE', 'The rooms are not known yet.', true));
    }, PATIENCE_MS);
    const end = () => {
      clearTimeout(timer);
      unsubscribe();
    };
  });
}
