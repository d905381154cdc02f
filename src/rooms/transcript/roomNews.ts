import type { TFunction } from 'i18next';
import { spokenText } from '@/model/message/spokenText';
import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence as isAfter } from '@/model/room/roomSequence';
import { formatRoomPreview, isRoomPreviewMessage } from '@/rooms/preview/roomPreview';
import { formatRoomSystemMessage } from './roomSystemMessage';

/** So long the first new message waits for others, to be announced together with them. */
const TOGETHER_MS = 1000;
/** More than these are only counted: nobody can listen to all of them. */
const SPOKEN = 3;

interface NewsPorts {
  isOwn(message: RoomMessage): boolean;
  tell(news: readonly RoomMessage[]): void;
}

/** Finds the messages that come while somebody is looking at a room. */
export function createRoomNews({ isOwn, tell }: NewsPorts) {
  /** The ids of all messages that the list has had. */
  let known: Set<string> | undefined;
  let oldest: RoomMessage | undefined;
  let news: RoomMessage[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isNews = (message: RoomMessage) => !message.deletedAt && !isOwn(message);

  function drop(): void {
    clearTimeout(timer);
    timer = undefined;
    news = [];
  }

  function tellTogether(): void {
    const together = news;
    drop();
    tell(together);
  }

  return {
    /** Unless `isWatched`, what the list has gained is no news. */
    take(messages: readonly RoomMessage[], isWatched: boolean): void {
      const [held, start] = [known, oldest];
      const gained = messages.filter(({ id }) => !held?.has(id));
      known ??= new Set();
      for (const { id } of gained) known.add(id);
      oldest = messages[0];
      if (!held || !isWatched) {
        drop();
        return;
      }
      const isBelowStart = ({ sequence }: RoomMessage) =>
        !start || isAfter(sequence, start.sequence);
      // What the list gains above its start is an older page.
      news.push(...gained.filter((message) => isBelowStart(message) && isNews(message)));
      if (news.length > 0) timer ??= setTimeout(tellTogether, TOGETHER_MS);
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
