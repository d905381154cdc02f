import { useCallback } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { MessageImageGallery } from '@/files/gallery/MessageImageGallery';
import type { RoomMessageAttachment } from '@/model/room/room';
import { FullScreenModal } from '@/ui/modal/FullScreenModal';
import { RoomVideoViewer } from './RoomVideoViewer';
import { downloadRoomAttachment, loadRoomAttachmentPreview } from './roomAttachmentDownload';
import type { RoomImageGallery } from './roomImageGallery';

export type OpenedAttachment = { gallery: RoomImageGallery } | { video: RoomMessageAttachment };

interface Props {
  roomId: string;
  opened: OpenedAttachment;
  onClose: () => void;
}

export function RoomAttachmentViewer({ roomId, opened, onClose }: Props) {
  const page = { safeAreaInsets: useSafeAreaInsets(), onClose };
  const loadImage = useCallback(
    (image: RoomMessageAttachment, signal: AbortSignal) =>
      loadRoomAttachmentPreview(roomId, image.attachmentId, signal),
    [roomId],
  );
  async function saveImage(image: RoomMessageAttachment): Promise<void> {
    // The gallery shows success unless this function throws.
    const result = await downloadRoomAttachment(roomId, image);
    if (result === 'permission-denied') throw new Error(result);
  }

  return (
    <FullScreenModal onClose={onClose}>
      {'video' in opened ? (
        <RoomVideoViewer {...page} roomId={roomId} attachment={opened.video} />
      ) : (
        <MessageImageGallery
          {...page}
          {...opened.gallery}
          loadImage={loadImage}
          onDownload={saveImage}
          closeIcon="close"
        />
      )}
    </FullScreenModal>
  );
}
