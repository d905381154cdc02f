import { subscribeHostEvents } from '@/desktop/host/events';
import { accountOperations, dataQueries } from '@/desktop/host/operations';
import { run } from '@/desktop/host/run';
import { createDesktopRoomConversation } from '@/desktop/rooms/conversation/desktopRoomConversation';
import { bindDesktopRoomConversationPort } from '@/desktop/rooms/desktopRoomDataPort';
import { composerOf } from '@/rooms/testing/openRoom';

interface HostRequest {
  operation: string;
  input: unknown;
  method: string;
  args: unknown[];
}

/** Opens a room as the desktop's screen does, with the page host in the same process. */
export function openDesktopRoom(
  accountId: string,
  roomId: string,
  askConsent?: () => Promise<boolean>,
) {
  Object.assign(globalThis, {
    vantorelDesktop: {
      account: {
        execute: ({ operation, input }: HostRequest) => run(accountOperations, operation, [input]),
      },
      data: { query: ({ method, args }: HostRequest) => run(dataQueries, method, args) },
    },
  });
  const conversation = createDesktopRoomConversation({
    accountId,
    roomId,
    isSignedIn: () => true,
    client: bindDesktopRoomConversationPort(accountId),
    subscribeRevision: (listener) =>
      subscribeHostEvents(({ type }) => {
        if (type === 'room-revision') listener({ onlyMessages: false });
      }),
    onNetworkReturn: () => () => {},
    requestSync: async () => {},
  });
  const composer = composerOf(accountId, roomId, conversation, askConsent);
  conversation.start?.();
  composer.start();
  return {
    conversation,
    composer,
    close(): void {
      composer.stop();
      conversation.stop?.();
    },
  };
}
