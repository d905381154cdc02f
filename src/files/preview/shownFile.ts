import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { failedRead, NOTHING_READ, type PreviewCacheEntry } from './previewEntry';
import type { PreviewFile } from './previewRequest';

export interface ShownFileState extends PreviewCacheEntry {
  /** Null if no file is open. */
  file: PreviewFile | null;
  reading: boolean;
  /** Says that the file may be newer than what is shown. Empty if what is shown is the newest version. */
  doubt: string;
}

interface ShownFilePorts {
  t: TFunction;
  /** `isWanted` tells whether the result is still needed. */
  read(file: PreviewFile, isWanted: () => boolean): Promise<PreviewCacheEntry>;
  /** The message for a failure that has no text for people. */
  failure: 'project_file_preview_error' | 'desktop_file_preview_failed';
  /** Called if the opened path turns out to be a folder. */
  openFolder(path: string): Promise<void>;
}

/** A larger file is read again only when the person asks for it. */
export const READ_AGAIN_BYTES = 1024 * 1024;

const CLOSED: ShownFileState = { ...NOTHING_READ, file: null, reading: false, doubt: '' };

const isEmpty = ({ content, data }: PreviewCacheEntry) => content === null && data === null;

/** Whether there is nothing to show until the file has been read. */
export const isLoading = (shown: ShownFileState) => shown.reading && !shown.error && isEmpty(shown);

const sizeOf = ({ content, data }: PreviewCacheEntry) =>
  content === null ? ((data?.length ?? 0) * 3) / 4 : new TextEncoder().encode(content).length;

/**
 * The open file. No machine reports that a file has changed. Therefore the file is read again whenever it is
 * opened, and after each run of the agent. What was read before stays visible until the new version has
 * arrived, and also if that fails.
 */
export function createShownFile({ t, read, failure, openFolder }: ShownFilePorts) {
  const store = createStore<ShownFileState>()(() => CLOSED);
  const { getState, setState } = store;
  const reads = currentOnly();

  function show(shown: Partial<ShownFileState>): void {
    reads.cancel();
    setState({ ...CLOSED, ...shown });
  }

  /** Reads the open file, whatever its size. */
  async function refresh(): Promise<void> {
    const { file } = getState();
    if (!file) return;
    const isCurrent = reads.begin();
    setState({ reading: true });
    const unexplained = t(failure);
    const entry = await read(file, isCurrent).catch((error) => failedRead(error, unexplained));
    if (!isCurrent()) return;
    if (!entry) {
      show(CLOSED);
      await openFolder(file.path);
    } else if (entry.error && !isEmpty(getState())) {
      const what = t('file_may_have_changed');
      const reason = entry.error;
      const doubt = reason === unexplained ? what : t('failure_with_reason', { what, reason });
      setState({ reading: false, doubt });
    } else {
      setState({ ...entry, reading: false, doubt: '' });
    }
  }

  /** Called when the file may have changed. */
  async function update(): Promise<void> {
    if (sizeOf(getState()) <= READ_AGAIN_BYTES) return refresh();
    // A running read may have begun before the change.
    reads.cancel();
    setState({ reading: false, doubt: t('file_may_have_changed') });
  }

  return {
    ...readable(store),
    refresh,
    update,

    /** Until the file has been read, its `earlier` version is shown, if there is one. */
    async open(file: PreviewFile, earlier?: PreviewCacheEntry): Promise<void> {
      const isOpen = file.path === getState().file?.path;
      if (isOpen) setState({ file });
      else show({ ...earlier, file });
      if (!(isOpen && isLoading(getState()))) await update();
    },

    close: () => show(CLOSED),

    /** Replaces what is shown, for example by a text that has just been saved. */
    replace(entry: PreviewCacheEntry): void {
      show({ ...entry, file: getState().file });
    },

    /** Called when the machine is back. */
    async retry(): Promise<void> {
      const { error, isFinal, doubt } = getState();
      if (doubt || (error && !isFinal)) await update();
    },
  };
}
