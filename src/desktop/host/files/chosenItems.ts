import type { DesktopFileChoice, DesktopFileItem } from '@/platform/desktopHost/bridge';
import { DesktopHostError } from '@/platform/desktopHost/call';

/**
 * A file or folder that the person has chosen or dropped. The content is read only when a window requests
 * it.
 */
export type ChosenItem = File | ChosenFolder;

interface ChosenFolder {
  name: string;
  list(): Promise<ChosenItem[]>;
}

/** An error whose message is just its code, because windows only read the code. */
export const refusal = (code: string) => new DesktopHostError(code, code);

const items = new Map<string, ChosenItem>();

/**
 * Creates a handle, with which the window can request the item. Nobody can guess a handle. The item itself
 * stays with the host.
 */
export function createHandle(item: ChosenItem): DesktopFileItem {
  const handle = crypto.randomUUID();
  items.set(handle, item);
  return item instanceof File
    ? { kind: 'file', handle, name: item.name, size: item.size }
    : { kind: 'directory', handle, name: item.name };
}

export function itemOf(handle: string): ChosenItem {
  const item = items.get(handle);
  if (!item) throw refusal('desktop_file_unknown_handle');
  return item;
}

export const asChoice = (item: ChosenItem | null | undefined): DesktopFileChoice =>
  item ? { canceled: false, item: createHandle(item) } : { canceled: true };

/** Rebuilds the tree of folders, because the browser returns a flat list of a chosen folder's files. */
function folderOf(files: readonly File[]): ChosenFolder | null {
  interface Level {
    files: File[];
    folders: Map<string, Level>;
  }
  const level = (): Level => ({ files: [], folders: new Map() });
  const top = level();
  for (const file of files) {
    let at = top;
    for (const name of file.webkitRelativePath.split('/').slice(0, -1)) {
      const below = at.folders.get(name) ?? level();
      at.folders.set(name, below);
      at = below;
    }
    at.files.push(file);
  }
  const asFolder = ([name, { files, folders }]: [string, Level]): ChosenFolder => ({
    name,
    list: async () => [...files, ...[...folders].map(asFolder)],
  });
  const [chosen] = top.folders;
  return chosen ? asFolder(chosen) : null;
}

function choose(isFolder: boolean): Promise<File[]> {
  return new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), {
      type: 'file',
      webkitdirectory: isFolder,
    });
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  });
}

export const chooseFile = async (): Promise<ChosenItem | undefined> => (await choose(false))[0];

export const chooseFolder = async (): Promise<ChosenItem | null> => folderOf(await choose(true));

function entryAsItem(entry: FileSystemEntry): Promise<ChosenItem> {
  if (entry.isFile) {
    return new Promise((resolve, reject) => (entry as FileSystemFileEntry).file(resolve, reject));
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader();
  const readSome = () =>
    new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
  async function list(): Promise<ChosenItem[]> {
    const entries: FileSystemEntry[] = [];
    // `readEntries` returns about a hundred entries at a time, and none at the end.
    for (let some = await readSome(); some.length > 0; some = await readSome()) {
      entries.push(...some);
    }
    return Promise.all(entries.map(entryAsItem));
  }
  return Promise.resolve({ name: entry.name, list });
}

/**
 * Accepts a `File` or a `FileSystemEntry`. A `DataTransferItem` is not accepted, because it becomes invalid
 * when the drop event ends.
 */
export async function droppedItem(dropped: unknown): Promise<ChosenItem | null> {
  if (dropped instanceof File) return dropped;
  if (dropped instanceof FileSystemEntry) return entryAsItem(dropped);
  return null;
}
