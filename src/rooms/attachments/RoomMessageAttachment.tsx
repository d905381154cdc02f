import type { RoomMessageAttachment as Attachment } from '@/model/room/room';
import { ExpiringAttachment } from './ExpiringAttachment';
import type { OpenedAttachment } from './RoomAttachmentViewer';
import { RoomDownloadCard } from './RoomDownloadCard';
import { RoomInlineImage } from './RoomInlineImage';
import { roomImageGallery } from './roomImageGallery';

interface Props {
  roomId: string;
  attachment: Attachment;
  /** All attachments of the same message. */
  attachments: readonly Attachment[];
  /** Opens the viewer, which the screen mounts: this row may be removed while the viewer is open. */
  onOpen: (opened: OpenedAttachment) => void;
  onLongPress?: () => void;
}

export function RoomMessageAttachment({ attachments, onOpen, ...shown }: Props) {
  const { attachment } = shown;
  const openGallery = () => {
    const gallery = roomImageGallery(attachments, attachment.attachmentId);
    if (gallery) onOpen({ gallery });
  };
  return (
    <ExpiringAttachment attachment={attachment}>
      {attachment.mediaKind === 'image' ? (
        <RoomInlineImage {...shown} onPress={openGallery} />
      ) : (
        <RoomDownloadCard {...shown} onPlay={() => onOpen({ video: attachment })} />
      )}
    </ExpiringAttachment>
  );
}
