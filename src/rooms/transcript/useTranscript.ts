import { useMemo } from 'react';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { isHiddenRoomSystemMessage } from './roomSystemMessage';

/** The messages that a list draws, and who wrote each of them, while still in the room. */
export function useTranscript(messages: readonly RoomMessage[], members: readonly RoomMember[]) {
  const shown = useMemo(
    () => messages.filter((message) => !isHiddenRoomSystemMessage(message)),
    [messages],
  );
  const authorOf = useMemo(() => {
    const membersById = new Map(members.map((member) => [member.id, member]));
    return ({ author }: RoomMessage) => membersById.get(author.membershipId);
  }, [members]);
  return { shown, authorOf };
}
