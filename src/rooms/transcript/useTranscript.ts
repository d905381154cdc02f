import { useCallback, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { isHiddenRoomSystemMessage } from '@/model/room/roomSystemMessage';
import { announce } from '@/platform/screenReader';
import { useLatest } from '@/ui/useLatest';
import { isOwnRoomMessage, speakerOfRoomMessage } from './describeRoomMessage';
import { createRoomNews, describeRoomNews } from './roomNews';

interface Inputs {
  messages: readonly RoomMessage[];
  members: readonly RoomMember[];
  currentUserId: string | undefined;
  /**
   * Whether the person sees the list, and the list has caught up with the room. Only messages that
   * are added after that are announced as new.
   */
  isWatched: boolean;
}

/**
 * The messages that a list draws, and a function that finds a message's author among the members.
 * New messages are announced to screen readers.
 */
export function useTranscript({ messages, members, currentUserId, isWatched }: Inputs) {
  const { t } = useTranslation();
  const shown = useMemo(
    () => messages.filter((message) => !isHiddenRoomSystemMessage(message)),
    [messages],
  );
  const authorOf = useMemo(() => {
    const membersById = new Map(members.map((member) => [member.id, member]));
    return ({ author }: RoomMessage) => membersById.get(author.membershipId);
  }, [members]);
  const speakerOf = useCallback(
    (message: RoomMessage) => speakerOfRoomMessage(message, authorOf(message), currentUserId, t),
    [authorOf, currentUserId, t],
  );

  const latest = useLatest({ currentUserId, speakerOf, t });
  const [news] = useState(() =>
    createRoomNews({
      isOwn: (message) => isOwnRoomMessage(message, latest().currentUserId),
      announce: (added) => announce(describeRoomNews(added, latest().speakerOf, latest().t)),
    }),
  );
  useEffect(() => news.update(shown, isWatched), [news, shown, isWatched]);
  useEffect(() => news.stop, [news]);
  return { shown, authorOf, speakerOf };
}
