import { useMemo } from 'react';
import { UnsentWords } from '@/chat/notices/UnsentWords';
import type { RoomMember } from '@/model/room/room';
import { useModelState } from '@/ui/useModel';
import { unsentRoomText } from './unsentRoomText';

interface Props {
  accountId?: string;
  roomId: string;
  /** Text for agents among these members is left out, because it shows on the agent's own page. */
  members?: readonly RoomMember[];
}

const NOBODY: readonly RoomMember[] = [];

/** Shows unsent text to a person who may no longer write in the room, so that they can copy it. */
export function UnsentInRoom({ accountId = '', roomId, members = NOBODY }: Props) {
  const words = useMemo(
    () => unsentRoomText(accountId, roomId, members),
    [accountId, roomId, members],
  );
  return <UnsentWords text={useModelState(words)} />;
}
