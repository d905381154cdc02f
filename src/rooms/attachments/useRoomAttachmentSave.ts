import { useTranslation } from 'react-i18next';
import { visibleName } from '@/model/text/visibleText';
import { useAnnouncement } from '@/ui/status/useAnnouncement';
import { useModel } from '@/ui/useModel';
import { type DownloadableAttachment, downloadRoomAttachment } from './roomAttachmentDownload';
import { createRoomAttachmentSave } from './roomAttachmentSave';

interface RoomAttachmentSaveNotice {
  text: string;
  tone: 'success' | 'error';
}

/** Saves an attachment, and returns the notice about the result. */
export function useRoomAttachmentSave(roomId: string, attachment: DownloadableAttachment) {
  const { t } = useTranslation();
  const { attachmentId, name, mimeType, byteSize } = attachment;
  const [state, { save }] = useModel(
    () =>
      createRoomAttachmentSave(() =>
        downloadRoomAttachment(roomId, { attachmentId, name, mimeType, byteSize }),
      ),
    [roomId, attachmentId, name, mimeType, byteSize],
  );
  const notice: RoomAttachmentSaveNotice | null = state.notice && {
    text: t(state.notice.key, { name: visibleName(name) }),
    tone: state.notice.tone,
  };
  useAnnouncement(notice?.text);
  return { saving: state.saving, notice, save };
}
