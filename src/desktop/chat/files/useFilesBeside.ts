import { useEffect, useState } from 'react';
import type { Chat } from '@/chat/chat';
import type { PreviewParams } from '@/chat/files/chatPreviewActions';
import { type FilePreviewRequest, previewRequestOf } from '@/files/preview/previewRequest';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { useModelState } from '@/ui/useModel';

/** The files beside a chat. Several chats may be mounted, but only the visible one shows its files. */
export function useFilesBeside(chat: Chat) {
  const isRequested = useSheetsStore((sheets) => sheets.fileDrawerOpen);
  const openDrawer = useSheetsStore((sheets) => sheets.openFileDrawer);
  const close = useSheetsStore((sheets) => sheets.closeFileDrawer);
  const isPresented = useModelState(chat.history, (history) => history.isPresented);
  const [previewRequest, setPreviewRequest] = useState<FilePreviewRequest | null>(null);
  const isOpen = isRequested && isPresented;
  // When the files are closed, the open file is forgotten. Next time, the folder is shown first.
  useEffect(() => {
    if (!isOpen) setPreviewRequest(null);
  }, [isOpen]);
  return {
    isOpen,
    close,
    previewRequest,
    open(params: PreviewParams): void {
      openDrawer();
      setPreviewRequest(previewRequestOf(params, Date.now()));
    },
  };
}
