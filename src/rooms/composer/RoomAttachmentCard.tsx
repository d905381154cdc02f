import { AttachmentCard, AttachmentVisual } from '@/chat/composer/AttachmentStrip';
import { isInlineImage } from '@/model/message/mediaTypes';
import { Spinner } from '@/ui/status/Spinner';
import { canRetryUpload, type RoomPendingAttachment } from './roomComposerContents';

interface Props {
  attachment: RoomPendingAttachment;
  /** Read by screen readers instead of the file's name. */
  label?: string;
  onPress?(): void;
  onRemove(id: string): void;
  /** Offered for a file whose upload has failed, if another try may help. */
  onRetry?(id: string): void;
}

const FILE = { name: 'document-outline', tone: 'secondary' } as const;
const FAILED = { name: 'alert-circle-outline', tone: 'error' } as const;

/** One file of the message that is being written. */
export function RoomAttachmentCard({ attachment, onRemove, onRetry, ...card }: Props) {
  const { id, name, uri, status } = attachment;
  return (
    <AttachmentCard
      {...card}
      name={name}
      visual={
        <AttachmentVisual
          // A picture whose upload failed has no thumbnail, so that it looks different from a
          // picture that will be sent.
          uri={isInlineImage(attachment) && status !== 'failed' ? uri : null}
          icon={status === 'failed' ? FAILED : FILE}
          progress={status === 'uploading' && <Spinner tone="onColor" />}
        />
      }
      onRetry={onRetry && canRetryUpload(attachment) ? () => onRetry(id) : undefined}
      onRemove={() => onRemove(id)}
    />
  );
}
