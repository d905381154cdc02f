export interface DroppedFolder {
  name: string;
  /**
   * All files in the folder and its subfolders, with their paths. Stops early when `isWanted` returns
   * false.
   */
  readFiles(isWanted?: () => boolean): Promise<(File & { relativePath: string })[]>;
}

export interface FileDrop {
  files: File[];
  folders: DroppedFolder[];
}

interface DropListener {
  isWanted(place: Node): boolean;
  onDrop(drop: FileDrop, place: Node): void;
  /** Called with the element below the dragged files, and with null when they have left the page. */
  onHover(place: Node | null): void;
}

/** Follows files and folders that are dragged over the page. The returned function stops this. */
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
 * Prevents the browser from opening a dropped file or link instead of the page. Text can still be dropped
 * on a text field.
 */
export function stayOnDrops(): void {
  const isTextField = (target: EventTarget | null) =>
    target instanceof HTMLElement && target.matches('input, textarea');
  const refuse = (event: DragEvent) => {
    const { dataTransfer, target, defaultPrevented } = event;
    if (defaultPrevented || !dataTransfer) return;
    const { types } = dataTransfer;
    // A link without text is refused here too, because the browser would open it even when it is dropped on
    // a text field.
    if (isTextField(target) && types.includes('text/plain') && !types.includes('Files')) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  };
  window.addEventListener('dragover', refuse);
  window.addEventListener('drop', refuse);
}

/**
 * Call this when a frame reports that something is dragged over it. The page around the frame then gets the
 * drag events.
 */
export function letDragsThrough(frame: HTMLElement): void {
  frame.style.pointerEvents = 'none';
  const comeBack = () => {
    frame.style.pointerEvents = 'auto';
  };
  // This event doesn't come while something is dragged, so it marks the end.
  window.addEventListener('pointerover', comeBack, { once: true });
}

/**
 * A file that is dropped on an iframe never reaches this page, and the browser would open it. Dragged files
 * come from outside the window. So iframes ignore the pointer from the moment when it leaves the window
 * until the mouse moves over the page again. The rule doesn't apply to the app's own frames (`webFrame`),
 * which use `letDragsThrough`. Otherwise the first tap on them could be lost.
 */
function passOverFrames(): () => void {
  const rule = document.createElement('style');
  rule.textContent = 'iframe { pointer-events: none }';
  const pass = () => document.head.append(rule);
  // This event doesn't come while something is dragged.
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

/** Call this during the drop event, because the browser forgets the folders afterwards. */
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

/** A browser returns the entries in parts. An empty part means that there are no more. */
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

/** An address under which this page can show and read the file. */
export const addressOfFile = (file: Blob): string => URL.createObjectURL(file);
