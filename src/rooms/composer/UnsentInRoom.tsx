import { useMemo } from 'react';
import { UnsentWords } from '@/chat/notices/UnsentWords';
import { useModelState } from '@/ui/useModel';
import { unsentRoomWords } from './unsentRoomWords';

/** For somebody who may no longer write in a room. */
export function UnsentInRoom({ accountId = '', roomId }: { accountId?: string; roomId: string }) {
  const words = useMemo(() => unsentRoomWords(accountId, roomId), [accountId, roomId]);
  return <UnsentWords text={useModelState(words)} />;
}
