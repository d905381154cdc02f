import { useMemo } from 'react';
import { UnsentWords } from '@/chat/notices/UnsentWords';
import type { RoomMember } from '@/model/room/room';
import { useModelState } from '@/ui/useModel';
import { unsentRoomText } from './unsentRoomText';

interface Props {
  accountId?: string;
  roomId: string;
  members: readonly RoomMember[];
}

/** Shows unsent text to a person who may no longer write in the room, so that they can copy it. */
export function UnsentInRoom({ accountId = '', roomId, members }: Props) {
  const words = useMemo(
    () => unsentRoomText(accountId, roomId, members),
    [accountId, roomId, members],
  );
  return <UnsentWords text={useModelState(words)} />;
}
