import type { Chat } from '@/chat/chat';
import { useModelState } from '@/ui/useModel';
import { QueuedMessagePanel } from './QueuedMessagePanel';

/** A chat's messages that wait for their turn, above its composer. */
export function WaitingMessages({ chat, desktop }: { chat: Chat; desktop?: boolean }) {
  const { queue, voice } = chat;
  const waiting = useModelState(queue);
  return (
    <QueuedMessagePanel
      desktop={desktop}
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
