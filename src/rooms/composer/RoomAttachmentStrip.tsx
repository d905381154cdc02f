import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Keyboard } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AttachmentCard, AttachmentStrip, AttachmentVisual } from '@/chat/composer/AttachmentStrip';
import { MessageImageGallery } from '@/files/gallery/MessageImageGallery';
import { isInlineImage } from '@/model/attachment';
import { loadRoomAttachmentPreview } from '@/rooms/attachments/roomAttachmentDownload';
import { FullScreenModal } from '@/ui/FullScreenModal';
import { Spinner } from '@/ui/Spinner';
import type { RoomPendingAttachment } from './roomComposerContents';
import {
  buildRoomDraftImageGallery,
  canPreviewRoomDraftImage,
  loadRoomDraftImage,
  type RoomDraftImage,
  type RoomDraftImageGallery,
} from './roomDraftImages';

interface Props {
  roomId: string;
  attachments: readonly RoomPendingAttachment[];
  onRemove(id: string): void;
  /** A picture is about to cover the composer. */
  onPreview(): void;
}

const FILE = { name: 'document-outline', tone: 'secondary' } as const;
const FAILED = { name: 'alert-circle-outline', tone: 'error' } as const;

/** The files that wait in a room's composer. A picture among them opens on the whole screen. */
export function RoomAttachmentStrip({ roomId, attachments, onRemove, onPreview }: Props) {
  const { t } = useTranslation();
  const [preview, setPreview] = useState<RoomDraftImageGallery | null>(null);

  function drawCard(attachment: RoomPendingAttachment) {
    const { id, name, uri, status } = attachment;
    const opens = canPreviewRoomDraftImage(attachment);
    const open = () => {
      Keyboard.dismiss();
      onPreview();
      setPreview(buildRoomDraftImageGallery(attachments, id));
    };
    return (
      <AttachmentCard
        key={id}
        name={name}
        label={opens ? t('spaces_attachment_preview', { name }) : name}
        visual={
          <AttachmentVisual
            // With its thumbnail, a picture that will not be sent would look like one that will.
            uri={isInlineImage(attachment) && status !== 'failed' ? uri : null}
            icon={status === 'failed' ? FAILED : FILE}
            progress={status === 'uploading' && <Spinner tone="onColor" />}
          />
        }
        onPress={opens ? open : undefined}
        onRemove={() => onRemove(id)}
      />
    );
  }

  return (
    <>
      <AttachmentStrip>{attachments.map(drawCard)}</AttachmentStrip>
      {preview && (
        <RoomDraftImageViewer roomId={roomId} preview={preview} onClose={() => setPreview(null)} />
      )}
    </>
  );
}

interface ViewerProps {
  roomId: string;
  preview: RoomDraftImageGallery;
  onClose(): void;
}

function RoomDraftImageViewer({ roomId, preview, onClose }: ViewerProps) {
  const loadImage = useCallback(
    (image: RoomDraftImage, signal: AbortSignal) =>
      loadRoomDraftImage(roomId, image, loadRoomAttachmentPreview, signal),
    [roomId],
  );
  return (
    <FullScreenModal onClose={onClose}>
      <MessageImageGallery
        {...preview}
        loadImage={loadImage}
        closeIcon="close"
        safeAreaInsets={useSafeAreaInsets()}
        onClose={onClose}
      />
    </FullScreenModal>
  );
}
