import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import type { PreviewFile } from '@/files/preview/previewRequest';
import { describeFailed, describeFailure } from '@/i18n/describeFailure';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import {
  type DesktopSessionFileDownload,
  type DesktopSessionFileScope,
  downloadDesktopSessionFile,
  revealDesktopSessionFile,
} from './desktopSessionFiles';

interface DesktopFileNotice {
  kind: 'success' | 'error';
  message: string;
}

interface SavedCopyState {
  downloading: boolean;
  /** The saved copy, which can be shown in its folder. */
  saved: DesktopSessionFileDownload | null;
  notice: DesktopFileNotice | null;
}

const NOT_SAVED: SavedCopyState = { downloading: false, saved: null, notice: null };

/** Saves a copy of the open file on this computer, and can show that copy in its folder. */
export function createSavedCopy(scope: DesktopSessionFileScope, t: TFunction) {
  const store = createStore(() => NOT_SAVED);
  const { getState, setState } = store;
  const downloads = currentOnly();
  const reveals = currentOnly();

  function stop(): void {
    downloads.cancel();
    reveals.cancel();
  }

  return {
    ...readable(store),
    stop,

    /** Called when the file closes or another file opens. Later results for the previous file are ignored. */
    reset(): void {
      stop();
      setState(NOT_SAVED);
    },

    async download({ name, path }: PreviewFile): Promise<void> {
      if (getState().downloading) return;
      const isCurrent = downloads.begin();
      setState({ ...NOT_SAVED, downloading: true });
      try {
        const saved = await downloadDesktopSessionFile(scope, path, name);
        if (!isCurrent()) return;
        const message = t('download_saved_to_selected_location', { name: saved.name });
        setState(
          saved.canceled
            ? NOT_SAVED
            : { saved, downloading: false, notice: { kind: 'success', message } },
        );
      } catch (error) {
        if (!isCurrent()) return;
        const message = describeFailed(t('download_failed', { name }), error);
        setState({ downloading: false, notice: { kind: 'error', message } });
      }
    },

    async reveal(): Promise<void> {
      const { saved } = getState();
      if (!saved) return;
      const isCurrent = reveals.begin();
      try {
        await revealDesktopSessionFile(saved.handle);
      } catch (error) {
        if (!isCurrent()) return;
        const message = describeFailure(error, t('error_unknown'));
        setState({ notice: { kind: 'error', message } });
      }
    },
  };
}
