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
  /** Whether files can be dropped on this element. */
  isWanted(place: Node): boolean;
  onDrop(drop: FileDrop, place: Node): void;
  /** Called with the element below the dragged files, and with null when they have left the page. */
  onHover(place: Node | null): void;
}

/**
 * Reports when files and folders are dragged over the page or dropped on it. Returns a function that ends the
 * reports.
 */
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
    // This event also comes when the files move on to the next element, which is then the `relatedTarget`.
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
  const restoreFrames = ignoreFramesDuringDrags();
  document.addEventListener('dragover', hover);
  document.addEventListener('dragleave', leave);
  document.addEventListener('drop', drop);
  return () => {
    restoreFrames();
    document.removeEventListener('dragover', hover);
    document.removeEventListener('dragleave', leave);
    document.removeEventListener('drop', drop);
  };
}

/**
 * Prevents the browser from opening a dropped file or link instead of the page. Text can still be dropped
 * on a text field.
 */
export function preventOpeningDrops(): void {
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
  const restorePointer = () => {
    frame.style.pointerEvents = 'auto';
  };
  // The browser sends no pointer events during a drag, so the first one means that the drag has ended.
  window.addEventListener('pointerover', restorePointer, { once: true });
}

/**
 * Makes iframes ignore the pointer during a drag. Otherwise a file that is dropped on an iframe would not
 * reach this page, and the browser would open the file. A person drags files in from outside the window. So
 * the iframes ignore the pointer from the moment when it leaves the window until the mouse moves over the
 * page again.
 *
 * This has no effect on the app's own frames (`webFrame`), where the first tap could be lost. They use
 * `letDragsThrough` instead.
 */
function ignoreFramesDuringDrags(): () => void {
  const rule = document.createElement('style');
  rule.textContent = 'iframe { pointer-events: none }';
  const ignoreFrames = () => document.head.append(rule);
  // The browser sends no `mousemove` events during a drag, so the first one means that the drag has ended.
  const stop = () => rule.remove();
  const { documentElement: page } = document;
  page.addEventListener('mouseleave', ignoreFrames);
  page.addEventListener('dragenter', ignoreFrames);
  page.addEventListener('mousemove', stop);
  return () => {
    stop();
    page.removeEventListener('mouseleave', ignoreFrames);
    page.removeEventListener('dragenter', ignoreFrames);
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
    const toVisit = [{ folder: root, path: '' }];
    for (let next = toVisit.pop(); next && isWanted(); next = toVisit.pop()) {
      const { folder, path } = next;
      for (const entry of await entriesOf(folder, isWanted)) {
        const relativePath = path + entry.name;
        if (entry.isDirectory)
          toVisit.push({ folder: entry as FileSystemDirectoryEntry, path: `${relativePath}/` });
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
    const part = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (part.length === 0) break;
    entries.push(...part);
  }
  return entries;
}

const fileOf = (entry: FileSystemFileEntry) =>
  new Promise<File>((resolve, reject) => entry.file(resolve, reject));

/** An address under which this page can show and read the file. */
export const addressOfFile = (file: Blob): string => URL.createObjectURL(file);

/**
 * Reads a file that the person has chosen or dropped. A browser refuses to read a file that has changed since then. The
 * browser's own message is English and written for programmers.
 */
export async function readChosenFile(
  file: Pick<Blob, 'arrayBuffer'>,
): Promise<Uint8Array<ArrayBuffer>> {
  const content = await file.arrayBuffer().catch((cause) => {
    throw new Error('file_changed', { cause });
  });
  return new Uint8Array(content);
}
