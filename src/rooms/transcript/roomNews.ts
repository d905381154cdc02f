import type { TFunction } from 'i18next';
import { spokenText } from '@/model/message/spokenText';
import { isRoomPreviewMessage } from '@/model/room/previewMessage';
import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence as isAfter } from '@/model/room/roomSequence';
import { formatRoomSystemMessage } from '@/model/room/roomSystemMessage';
import { formatRoomPreview } from '@/rooms/preview/roomPreview';

/** The first new message waits this long for others, to be announced with them. */
const TOGETHER_MS = 1000;
/** The pause between two announcements, so that each can be heard to its end. */
const PAUSE_MS = 10_000;
/** If there are more new messages than this, only their number is announced. */
const SPOKEN = 3;

interface NewsPorts {
  isOwn(message: RoomMessage): boolean;
  announce(news: readonly RoomMessage[]): void;
}

/** Finds the messages that arrive while the person is looking at a room, and announces them. */
export function createRoomNews({ isOwn, announce }: NewsPorts) {
  /** The ids of all messages that the list has had. */
  const known = new Set<string>();
  let oldest: RoomMessage | undefined;
  let wasWatched = false;
  /** The messages still to be announced, in their latest version, by id. */
  const news = new Map<string, RoomMessage>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pauseEnds = 0;

  const isNews = (message: RoomMessage) => !message.deletedAt && !isOwn(message);

  function clear(): void {
    clearTimeout(timer);
    timer = undefined;
    news.clear();
  }

  function announceAll(): void {
    const together = [...news.values()].filter(isNews);
    clear();
    if (together.length === 0) return;
    pauseEnds = performance.now() + PAUSE_MS;
    announce(together);
  }

  return {
    /**
     * Call this whenever the messages or their visibility change. Added messages are new only if
     * the list was visible before the change and still is.
     */
    update(messages: readonly RoomMessage[], isWatched: boolean): void {
      const [start, staysWatched] = [oldest, wasWatched && isWatched];
      oldest = messages[0];
      wasWatched = isWatched;
      if (!staysWatched) clear();
      // Messages from before the start of the list belong to an older page.
      const isAfterStart = ({ sequence }: RoomMessage) =>
        !start || isAfter(sequence, start.sequence);
      for (const message of messages) {
        const { id } = message;
        const isNew = staysWatched && !known.has(id) && isAfterStart(message) && isNews(message);
        if (isNew || news.has(id)) news.set(id, message);
        known.add(id);
      }
      if (news.size === 0) return;
      timer ??= setTimeout(announceAll, Math.max(TOGETHER_MS, pauseEnds - performance.now()));
    },
    stop: clear,
  };
}

/** The announcement of new messages for a screen reader. */
export function describeRoomNews(
  news: readonly RoomMessage[],
  speakerOf: (message: RoomMessage) => string | undefined,
  t: TFunction,
): string {
  if (news.length > SPOKEN) return t('spaces_news_count', { count: news.length });
  return news
    .map((message) => {
      if (!isRoomPreviewMessage(message)) return formatRoomSystemMessage(message, t);
      const displayName = speakerOf(message) ?? message.author.displayName;
      const said = { ...message, author: { ...message.author, displayName } };
      return formatRoomPreview(said, t, spokenText);
    })
    .join('\n');
}
