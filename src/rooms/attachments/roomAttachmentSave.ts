import { createStore } from 'zustand/vanilla';
import { SAVE_NOTICES } from '@/files/transfer/saveNotices';
import type { NativeSaveResult } from '@/files/transfer/saveToDevice';
import { readable } from '@/model/screen/screenModel';

export const ROOM_ATTACHMENT_SAVE_NOTICE_MS = 5000;

const NOTICES = {
  ...SAVE_NOTICES,
  // No notice, because the share sheet shows the result itself.
  share: null,
  failed: { key: 'spaces_attachment_download_failed', tone: 'error' },
} as const;

interface SaveState {
  saving: boolean;
  notice: (typeof NOTICES)[keyof typeof NOTICES];
}

/** Saves an attachment, one save at a time, and shows the result for a while. */
export function createRoomAttachmentSave(download: () => Promise<NativeSaveResult>) {
  const store = createStore<SaveState>(() => ({ saving: false, notice: null }));
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;

  return {
    ...readable(store),
    async save(): Promise<void> {
      if (store.getState().saving) return;
      clearTimeout(timer);
      store.setState({ saving: true, notice: null });
      const outcome = await download().catch(() => 'failed' as const);
      const notice = isStopped ? null : NOTICES[outcome];
      store.setState({ saving: false, notice });
      if (!notice) return;
      timer = setTimeout(() => store.setState({ notice: null }), ROOM_ATTACHMENT_SAVE_NOTICE_MS);
    },
    start(): void {
      isStopped = false;
    },
    stop(): void {
      isStopped = true;
      clearTimeout(timer);
      store.setState({ notice: null });
    },
  };
}
