import { answer } from '@/desktop/host/answer';
import {
  asChoice,
  type ChosenItem,
  chooseFile,
  chooseFolder,
  createHandle,
  droppedItem,
  itemOf,
  refusal,
} from '@/desktop/host/files/chosenItems';
import { base64ToBytes, bytesToBase64 } from '@/model/text/base64';
import { saveBlob } from '@/platform/browserPage';
import type { DesktopFilesFacet } from '@/platform/desktopHost/bridge';

/** A download whose parts are still arriving. The browser saves the file once it is complete. */
interface Download {
  name: string;
  /** Blobs, because the browser can keep them outside of the page's memory. */
  parts: Blob[];
  size: number;
  /** Deletes the download if it is abandoned. */
  deletionTimer: ReturnType<typeof setTimeout>;
}

/**
 * A download that gets no new part for this long is deleted, because windows don't report when they abort
 * one.
 */
const ABANDONED_MS = 5 * 60_000;

const downloads = new Map<string, Download>();
/** The entries of each folder that a window is reading page by page. They are deleted after the last page. */
const listings = new Map<string, ChosenItem[]>();

const forgetLater = (handle: string) => setTimeout(() => downloads.delete(handle), ABANDONED_MS);

function downloadOf(handle: string): Download {
  const download = downloads.get(handle);
  if (!download) throw refusal('desktop_file_unknown_handle');
  return download;
}

async function readPage(handle: string, offset: number, limitBytes: number) {
  const file = itemOf(handle);
  if (!(file instanceof File)) throw refusal('desktop_file_type_mismatch');
  const bytes = new Uint8Array(await file.slice(offset, offset + limitBytes).arrayBuffer());
  const end = offset + bytes.length;
  const eof = end >= file.size;
  return {
    offset,
    bytesRead: bytes.length,
    dataBase64: bytesToBase64(bytes),
    eof,
    nextOffset: eof ? null : end,
  };
}

async function listPage(handle: string, cursor: number, limit: number) {
  const folder = itemOf(handle);
  if (folder instanceof File) throw refusal('desktop_file_type_mismatch');
  const items = listings.get(handle) ?? (await folder.list());
  const end = cursor + limit;
  const isLast = end >= items.length;
  if (isLast) listings.delete(handle);
  else listings.set(handle, items);
  return {
    cursor,
    entries: items.slice(cursor, end).map(createHandle),
    nextCursor: isLast ? null : end,
  };
}

/**
 * The files of this computer, as far as a page in a browser may use them: it can read what the person
 * chooses or drops, and save downloads.
 */
export const filesFacet: DesktopFilesFacet = {
  openFile: () => answer(() => chooseFile().then(asChoice)),
  openDirectory: () => answer(() => chooseFolder().then(asChoice)),
  adoptDroppedItem: (item) => answer(() => droppedItem(item).then(asChoice)),

  /** Opens no dialog. The browser may ask where to save the file once it is complete. */
  saveDialog: ({ suggestedName: name }) =>
    answer(() => {
      const handle = crypto.randomUUID();
      downloads.set(handle, { name, parts: [], size: 0, deletionTimer: forgetLater(handle) });
      return { canceled: false, item: { kind: 'file', handle, name } };
    }),

  read: ({ handle, offset, limitBytes }) => answer(() => readPage(handle, offset, limitBytes)),

  write: ({ handle, dataBase64, offset, truncate }) =>
    answer(() => {
      const download = downloadOf(handle);
      if (truncate) Object.assign(download, { parts: [], size: 0 });
      if (offset !== download.size) throw refusal('desktop_file_invalid_page');
      const bytes = base64ToBytes(dataBase64);
      download.parts.push(new Blob([bytes]));
      download.size += bytes.length;
      clearTimeout(download.deletionTimer);
      download.deletionTimer = forgetLater(handle);
      return { bytesWritten: bytes.length, size: download.size };
    }),

  finish: ({ handle }) =>
    answer(() => {
      const { name, parts, deletionTimer } = downloadOf(handle);
      clearTimeout(deletionTimer);
      downloads.delete(handle);
      saveBlob(name, new Blob(parts));
      return { canShowInFolder: false };
    }),

  listDirectory: ({ handle, cursor, limit }) => answer(() => listPage(handle, cursor, limit)),

  showItemInFolder: () =>
    answer(() => {
      throw refusal('desktop_file_not_revealable');
    }),
};
