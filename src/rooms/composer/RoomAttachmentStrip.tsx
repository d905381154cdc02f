import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Keyboard } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AttachmentStrip } from '@/chat/composer/AttachmentStrip';
import type { FileChoice } from '@/chat/composer/fileChoices';
import { MessageImageGallery } from '@/files/gallery/MessageImageGallery';
import { loadRoomAttachmentPreview } from '@/rooms/attachments/roomAttachmentDownload';
import { FullScreenModal } from '@/ui/modal/FullScreenModal';
import { RoomAttachmentCard } from './RoomAttachmentCard';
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
  choices?: readonly FileChoice[];
  onRemove(id: string): void;
  onRetry?(id: string): void;
  /** Called before a picture opens on the whole screen, over the composer. */
  onPreview(): void;
}

/** The files of the message that is being written. */
export function RoomAttachmentStrip(props: Props) {
  const { roomId, attachments, choices, onPreview, ...actions } = props;
  const { t } = useTranslation();
  const [preview, setPreview] = useState<RoomDraftImageGallery | null>(null);

  function drawCard(attachment: RoomPendingAttachment) {
    const { id, name } = attachment;
    const open = () => {
      Keyboard.dismiss();
      onPreview();
      setPreview(buildRoomDraftImageGallery(attachments, id));
    };
    const opens = canPreviewRoomDraftImage(attachment) && {
      label: t('spaces_attachment_preview', { name }),
      onPress: open,
    };
    return <RoomAttachmentCard key={id} {...opens} {...actions} attachment={attachment} />;
  }

  return (
    <>
      <AttachmentStrip choices={choices}>{attachments.map(drawCard)}</AttachmentStrip>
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
