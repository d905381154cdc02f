export interface DroppedFolder {
  name: string;
  /** All files of its tree, with their paths inside it. Stops looking once they are not wanted. */
  readFiles(isWanted?: () => boolean): Promise<(File & { relativePath: string })[]>;
}

export interface FileDrop {
  files: File[];
  folders: DroppedFolder[];
}

interface DropListener {
  isWanted(place: Node): boolean;
  onDrop(drop: FileDrop, place: Node): void;
  /** Where it would be dropped now; null once it has left the page. */
  onHover(place: Node | null): void;
}

/** Follows files and folders that are dragged over the page, until the result is called. */
export function followFileDrops({ isWanted, onDrop, onHover }: DropListener): () => void {
  const placeOf = ({ target }: DragEvent): Node => (target instanceof Node ? target : document);
  function hover(event: DragEvent): void {
    const { dataTransfer } = event;
    if (!dataTransfer?.types.includes('Files')) return;
    // Otherwise the browser would open the file in place of the page.
    event.preventDefault();
    const place = placeOf(event);
    dataTransfer.dropEffect = isWanted(place) ? 'copy' : 'none';
    onHover(place);
  }
  function leave({ relatedTarget }: DragEvent): void {
    if (!relatedTarget) onHover(null);
  }
  function drop(event: DragEvent): void {
    const { dataTransfer } = event;
    if (!dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    onHover(null);
    const place = placeOf(event);
    if (isWanted(place)) onDrop(contentsOf(dataTransfer), place);
  }
  const endPassing = passOverFrames();
  document.addEventListener('dragover', hover);
  document.addEventListener('dragleave', leave);
  document.addEventListener('drop', drop);
  return () => {
    endPassing();
    document.removeEventListener('dragover', hover);
    document.removeEventListener('dragleave', leave);
    document.removeEventListener('drop', drop);
  };
}

/**
 * A browser opens a file or a link that is dropped on a page in place of the page. From now on it does
 * so nowhere; text still goes into a text field.
 */
export function stayOnDrops(): void {
  const isTextField = (target: EventTarget | null) =>
    target instanceof HTMLElement && target.matches('input, textarea');
  const refuse = (event: DragEvent) => {
    const { dataTransfer, target, defaultPrevented } = event;
    if (defaultPrevented || !dataTransfer) return;
    const { types } = dataTransfer;
    // A link without its text goes into no field: the browser opens it from there too.
    if (isTextField(target) && types.includes('text/plain') && !types.includes('Files')) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  };
  window.addEventListener('dragover', refuse);
  window.addEventListener('drop', refuse);
}

/** For a frame that has told that something is dragged over it: this now goes to the page behind. */
export function standAside(frame: HTMLElement): void {
  frame.style.pointerEvents = 'none';
  const comeBack = () => {
    frame.style.pointerEvents = 'auto';
  };
  // None comes while something is dragged.
  window.addEventListener('pointerover', comeBack, { once: true });
}

/**
 * What is dropped on a frame never reaches this page, and the browser opens it instead. So there are
 * none for the mouse while it is outside of the window, where every dragged file comes from; but those
 * that tell what is dragged over them (`standAside`) are there for every finger.
 */
function passOverFrames(): () => void {
  const rule = document.createElement('style');
  rule.textContent = 'iframe { pointer-events: none }';
  const pass = () => document.head.append(rule);
  // None comes while something is dragged.
  const stop = () => rule.remove();
  const { documentElement: page } = document;
  page.addEventListener('mouseleave', pass);
  page.addEventListener('dragenter', pass);
  page.addEventListener('mousemove', stop);
  return () => {
    stop();
    page.removeEventListener('mouseleave', pass);
    page.removeEventListener('dragenter', pass);
    page.removeEventListener('mousemove', stop);
  };
}

/** To be asked while the event lasts: afterwards the browser has forgotten the folders. */
export function contentsOf({ items }: DataTransfer): FileDrop {
  const drop: FileDrop = { files: [], folders: [] };
  for (const item of items) {
    const entry = item.webkitGetAsEntry();
    const file = entry?.isDirectory ? null : item.getAsFile();
    if (file) drop.files.push(file);
    else if (entry?.isDirectory) drop.folders.push(folderOf(entry as FileSystemDirectoryEntry));
  }
  return drop;
}

const folderOf = (root: FileSystemDirectoryEntry): DroppedFolder => ({
  name: root.name,
  async readFiles(isWanted = () => true) {
    const found: (File & { relativePath: string })[] = [];
    const ahead = [{ folder: root, path: '' }];
    for (let next = ahead.pop(); next && isWanted(); next = ahead.pop()) {
      const { folder, path } = next;
      for (const entry of await entriesOf(folder, isWanted)) {
        const relativePath = path + entry.name;
        if (entry.isDirectory)
          ahead.push({ folder: entry as FileSystemDirectoryEntry, path: `${relativePath}/` });
        else
          found.push(Object.assign(await fileOf(entry as FileSystemFileEntry), { relativePath }));
      }
    }
    return found;
  },
});

/** A browser gives them in parts; an empty one is the last. */
async function entriesOf(folder: FileSystemDirectoryEntry, isWanted: () => boolean) {
  const reader = folder.createReader();
  const entries: FileSystemEntry[] = [];
  while (isWanted()) {
    const part = await new Promise<FileSystemEntry[]>((give, fail) =>
      reader.readEntries(give, fail),
    );
    if (part.length === 0) break;
    entries.push(...part);
  }
  return entries;
}

const fileOf = (entry: FileSystemFileEntry) =>
  new Promise<File>((give, fail) => entry.file(give, fail));

/** Under which the page itself can show and read the file. */
export const addressOfFile = (file: Blob): string => URL.createObjectURL(file);
