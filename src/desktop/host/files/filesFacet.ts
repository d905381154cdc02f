import { answer } from '@/desktop/host/answer';
import {
  asChoice,
  type ChosenItem,
  chooseFile,
  chooseFolder,
  droppedItem,
  handOut,
  itemOf,
  refusal,
} from '@/desktop/host/files/chosenItems';
import { base64ToBytes, bytesToBase64 } from '@/model/text/base64';
import { saveBlob } from '@/platform/browserPage';
import type { DesktopFilesFacet } from '@/platform/desktopHost/bridge';

/** A download whose parts are still arriving. The browser gets the file once it is complete. */
interface Draft {
  name: string;
  /** Blobs, which the browser can keep outside of the page's memory. */
  parts: Blob[];
  size: number;
  end: ReturnType<typeof setTimeout>;
}

/** Windows don't report a download that breaks off. One that gets no part for this long is forgotten. */
const ABANDONED_MS = 5 * 60_000;

const drafts = new Map<string, Draft>();
/** The entries of folders that a window reads page by page, until the last page. */
const listings = new Map<string, ChosenItem[]>();

const forgetLater = (handle: string) => setTimeout(() => drafts.delete(handle), ABANDONED_MS);

function draftOf(handle: string): Draft {
  const draft = drafts.get(handle);
  if (!draft) throw refusal('desktop_file_unknown_handle');
  return draft;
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
    entries: items.slice(cursor, end).map(handOut),
    nextCursor: isLast ? null : end,
  };
}

/** What a page can do with the computer's files: read those that it is given, and save downloads. */
export const filesFacet: DesktopFilesFacet = {
  openFile: () => answer(() => chooseFile().then(asChoice)),
  openDirectory: () => answer(() => chooseFolder().then(asChoice)),
  adoptDroppedItem: (item) => answer(() => droppedItem(item).then(asChoice)),

  /** Opens no dialog. If a browser asks where to save, it does so once the file is complete. */
  saveDialog: ({ suggestedName: name }) =>
    answer(() => {
      const handle = crypto.randomUUID();
      drafts.set(handle, { name, parts: [], size: 0, end: forgetLater(handle) });
      return { canceled: false, item: { kind: 'file', handle, name } };
    }),

  read: ({ handle, offset, limitBytes }) => answer(() => readPage(handle, offset, limitBytes)),

  write: ({ handle, dataBase64, offset, truncate }) =>
    answer(() => {
      const draft = draftOf(handle);
      if (truncate) Object.assign(draft, { parts: [], size: 0 });
      if (offset !== draft.size) throw refusal('desktop_file_invalid_page');
      const bytes = base64ToBytes(dataBase64);
      draft.parts.push(new Blob([bytes]));
      draft.size += bytes.length;
      clearTimeout(draft.end);
      draft.end = forgetLater(handle);
      return { bytesWritten: bytes.length, size: draft.size };
    }),

  finish: ({ handle }) =>
    answer(() => {
      const { name, parts, end } = draftOf(handle);
      clearTimeout(end);
      drafts.delete(handle);
      saveBlob(name, new Blob(parts));
      return { canShowInFolder: false };
    }),

  listDirectory: ({ handle, cursor, limit }) => answer(() => listPage(handle, cursor, limit)),

  showItemInFolder: () =>
    answer(() => {
      throw refusal('desktop_file_not_revealable');
    }),
};
