import { createStore } from 'zustand/vanilla';
import { NEAR_BOTTOM_PX } from '@/chat-page/channel';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screenModel';
import {
  type ChatScrollPosition,
  getChatScrollPosition,
  hydrateChatScrollPositionStorage,
  saveChatScrollPosition,
} from '@/storage/scrollPositions';

/** Closer to the top than this, older messages are loaded. */
const NEAR_TOP_PX = 240;

/** Where the reader is in the transcript. */
export function createChatScroll(
  sessionId: string,
  on: { nearTop(): void; moved(position: ChatScrollPosition): void },
) {
  const store = createStore(() => ({
    /** Undefined until it is known; null for the newest message. */
    storedPosition: undefined as ChatScrollPosition | null | undefined,
    showScrollBtn: false,
  }));
  const readings = currentOnly();

  return {
    ...readable(store),

    report(distanceFromBottom: number, _movedAway: boolean, scrollTop: number, fromTop: number) {
      store.setState({ showScrollBtn: distanceFromBottom > NEAR_BOTTOM_PX });
      if (fromTop < NEAR_TOP_PX) on.nearTop();
      if (!Number.isFinite(scrollTop)) return;
      const position = { scrollTop, distanceFromBottom, savedAt: Date.now() };
      on.moved(position);
      saveChatScrollPosition(sessionId, position);
    },

    async start(): Promise<void> {
      const isCurrent = readings.begin();
      await hydrateChatScrollPositionStorage().catch(() => {});
      if (isCurrent()) store.setState({ storedPosition: getChatScrollPosition(sessionId) });
    },
    stop: readings.cancel,
  };
}
