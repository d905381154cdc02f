import { AttachmentCard, AttachmentVisual } from '@/chat/composer/AttachmentStrip';
import { isInlineImage } from '@/model/message/mediaTypes';
import { Spinner } from '@/ui/status/Spinner';
import type { RoomPendingAttachment } from './roomComposerContents';

interface Props {
  attachment: RoomPendingAttachment;
  /** For screen readers, in place of the name. */
  label?: string;
  onPress?(): void;
  onRemove(id: string): void;
  /** Offered for a file that has failed. */
  onRetry?(id: string): void;
}

const FILE = { name: 'document-outline', tone: 'secondary' } as const;
const FAILED = { name: 'alert-circle-outline', tone: 'error' } as const;

/** One file that waits in a room's composer. */
export function RoomAttachmentCard({ attachment, onRemove, onRetry, ...card }: Props) {
  const { id, name, uri, status } = attachment;
  return (
    <AttachmentCard
      {...card}
      name={name}
      visual={
        <AttachmentVisual
          // With its thumbnail, a picture that will not be sent would look like one that will.
          uri={isInlineImage(attachment) && status !== 'failed' ? uri : null}
          icon={status === 'failed' ? FAILED : FILE}
          progress={status === 'uploading' && <Spinner tone="onColor" />}
        />
      }
      onRetry={onRetry && status === 'failed' ? () => onRetry(id) : undefined}
      onRemove={() => onRemove(id)}
    />
  );
}
