import type { Chat } from '@/chat/chat';
import { useModelState } from '@/ui/useModel';
import { QueuedMessagePanel } from './QueuedMessagePanel';

/** A chat's messages that wait for their turn, above its composer. */
export function WaitingMessages({ chat: { queue, voice } }: { chat: Chat }) {
  const waiting = useModelState(queue);
  return (
    <QueuedMessagePanel
      messages={waiting.controllablePending}
      localPendingIds={waiting.localPendingIds}
      action={waiting.queueAction}
      actionFailed={waiting.queueActionFailed}
      onDelete={queue.handleDeleteQueued}
      onPromote={queue.handlePromoteQueued}
      onCover={voice.leave}
    />
  );
}
