import type { TFunction } from 'i18next';
import { spokenText } from '@/model/message/spokenText';
import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence as isAfter } from '@/model/room/roomSequence';
import { formatRoomPreview, isRoomPreviewMessage } from '@/rooms/preview/roomPreview';
import { formatRoomSystemMessage } from './roomSystemMessage';

/** So long the first new message waits for others, to be announced together with them. */
const TOGETHER_MS = 1000;
/** Between two announcements: each can be heard out, and a lively room does not talk without end. */
const PAUSE_MS = 10_000;
/** More than these are only counted: nobody can listen to all of them. */
const SPOKEN = 3;

interface NewsPorts {
  isOwn(message: RoomMessage): boolean;
  tell(news: readonly RoomMessage[]): void;
}

/** Finds the messages that come while somebody is looking at a room. */
export function createRoomNews({ isOwn, tell }: NewsPorts) {
  /** The ids of all messages that the list has had. */
  const known = new Set<string>();
  let oldest: RoomMessage | undefined;
  let wasWatched = false;
  /** What is still to be told, as it reads now, by id. */
  const news = new Map<string, RoomMessage>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pauseEnds = 0;

  const isNews = (message: RoomMessage) => !message.deletedAt && !isOwn(message);

  function drop(): void {
    clearTimeout(timer);
    timer = undefined;
    news.clear();
  }

  function tellTogether(): void {
    const together = [...news.values()].filter(isNews);
    drop();
    if (together.length === 0) return;
    pauseEnds = performance.now() + PAUSE_MS;
    tell(together);
  }

  return {
    /** What the list gains is news only if it was watched before, and still is. */
    take(messages: readonly RoomMessage[], isWatched: boolean): void {
      const [start, staysWatched] = [oldest, wasWatched && isWatched];
      oldest = messages[0];
      wasWatched = isWatched;
      if (!staysWatched) drop();
      // What the list gains above its start is an older page.
      const isBelowStart = ({ sequence }: RoomMessage) =>
        !start || isAfter(sequence, start.sequence);
      for (const message of messages) {
        const { id } = message;
        const isGained = staysWatched && !known.has(id) && isBelowStart(message) && isNews(message);
        if (isGained || news.has(id)) news.set(id, message);
        known.add(id);
      }
      if (news.size === 0) return;
      timer ??= setTimeout(tellTogether, Math.max(TOGETHER_MS, pauseEnds - performance.now()));
    },
    stop: drop,
  };
}

/** What a screen reader says of new messages. */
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
