import { createStore } from 'zustand/vanilla';
import { sendRequest } from '@/files/transfer/fileRequests';
import { describeFailure } from '@/i18n/describeFailure';
import { getParentDirectoryPath } from '@/machines/directory/directoryPaths';
import { currentOnly } from '@/model/async/currentOnly';
import type { FsEntry } from '@/model/machine/fsListing';
import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import { MachineRefusal } from '@/model/machine/machineAnswer';
import { readFsListing } from '@/model/read/readFsListing';
import { readable } from '@/model/screen/screenModel';
import type { PanelPorts } from './panelPorts';

export interface FileTreeNode {
  entry: FsEntry;
  /** Always 0 in the flat list. */
  depth: number;
}

interface Folders {
  /** The folder's absolute path, or empty until the machine has answered. */
  path: string;
  entries: readonly FsEntry[];
  showHidden: boolean;
  treeMode: boolean;
  expanded: ReadonlySet<string>;
  /** The entries of all loaded folders, by the folder's path. */
  children: ReadonlyMap<string, readonly FsEntry[]>;
}

interface FolderListState extends Folders {
  /** The absolute path of the working directory, or empty until the machine has answered. */
  home: string;
  loading: boolean;
  error: string;
  /** The folder whose entries are being loaded for the tree. */
  treeLoading: string | null;
  rows: readonly FileTreeNode[];
  /** The position of each file among the visible files of the current folder. */
  fileOrdinals: ReadonlyMap<string, number>;
  /** The index of the selected row: at first the folder that was open before, or the first row. */
  selected: number;
}

/** The folder in the file panel, as a list or a tree, in the machine's order. */
export function createFolderList({ send, t, setNotice }: PanelPorts, workDir: () => string) {
  const store = createStore<FolderListState>()(() => ({
    path: '',
    home: '',
    entries: [],
    showHidden: false,
    treeMode: false,
    expanded: new Set(),
    children: new Map(),
    loading: false,
    error: '',
    treeLoading: null,
    rows: [],
    fileOrdinals: new Map(),
    selected: 0,
  }));
  const { getState, setState } = store;
  const listings = currentOnly();
  const shownPath = () => getState().path || workDir() || '~';

  function show(change: Partial<Folders>): void {
    const before = getState();
    const next = { ...before, ...change };
    const rows = rowsOf(next, next.path || shownPath());
    const files = visible(next.entries, next).filter(({ isDir }) => !isDir);
    const hasMoved = next.path !== before.path || next.treeMode !== before.treeMode;
    const cameFrom = rows.findIndex(({ entry }) => entry.path === before.path);
    setState({
      ...change,
      rows,
      fileOrdinals: new Map(files.map(({ path }, ordinal) => [path, ordinal])),
      selected: within(rows, hasMoved ? cameFrom : before.selected),
    });
  }

  async function list(path: string) {
    const listing = readFsListing(await sendRequest(send, 'fs.ls', { path }));
    if (!listing) throw new Error(t('load_dir_failed'));
    return listing;
  }

  /** Lists a folder. The previous folder stays on the screen until the answer arrives. */
  async function loadDir(asked = shownPath()): Promise<void> {
    const isCurrent = listings.begin();
    setState({ loading: true, error: '' });
    try {
      const { path, entries } = await list(asked);
      if (asked === (workDir() || '~')) setState({ home: path });
      if (!isCurrent()) return;
      const { children, expanded, treeMode } = getState();
      show({
        path,
        entries,
        children: new Map(children).set(path, entries),
        expanded: treeMode ? new Set(expanded).add(path) : expanded,
      });
    } catch (error) {
      if (!isCurrent()) return;
      setState({
        error: describeFailure(error, t('load_dir_failed')),
      });
    }
    setState({ loading: false });
  }

  async function loadChildren(folder: string): Promise<void> {
    if (getState().children.has(folder)) return;
    setState({ treeLoading: folder });
    try {
      const { path, entries } = await list(folder);
      // The machine may answer with another path than the one in the folder's row, so both are stored.
      show({ children: new Map(getState().children).set(path, entries).set(folder, entries) });
    } catch (error) {
      setNotice({ type: 'error', message: describeFailure(error, t('load_dir_failed')) });
    }
    if (getState().treeLoading === folder) setState({ treeLoading: null });
  }

  return {
    ...readable(store),
    stop: listings.cancel,
    loadDir,

    /** Whether another file or folder, hidden or not, already has this name. */
    async isTaken(folder: string, name: string, renamed?: FsEntry): Promise<boolean> {
      const { path, entries } = await list(folder);
      const others = entries.filter((entry) => entry.path !== renamed?.path);
      if (others.some((other) => other.name === name)) return true;
      if (!others.some((other) => folded(other.name) === folded(name))) return false;
      // Only the machine knows whether "readme.md" and "README.md" are the same file. So the app tries to
      // read the new name.
      const params = { path: `${path}/${name}`, rootPath: path, offset: 0, length: 1 };
      return sendRequest(send, 'fs.read', { ...params, encoding: 'base64' }).then(
        () => true,
        (error) => {
          if (error instanceof MachineRefusal) return isDirectoryReadError(error.message);
          throw error;
        },
      );
    },

    reload: () => loadDir(),
    goUp: () => loadDir(getParentDirectoryPath(getState().path)),
    toggleHidden: () => show({ showHidden: !getState().showHidden }),

    toggleTree(): void {
      const { treeMode, path } = getState();
      show({ treeMode: !treeMode, ...(!treeMode && path && { expanded: new Set([path]) }) });
    },

    async toggleFolder(path: string): Promise<void> {
      const expanded = new Set(getState().expanded);
      const opens = !expanded.delete(path);
      show({ expanded: opens ? expanded.add(path) : expanded });
      if (opens) await loadChildren(path);
    },

    moveSelection: (step: number) =>
      setState(({ rows, selected }) => ({ selected: within(rows, selected + step) })),
  };
}

const folded = (name: string) => name.normalize().toLowerCase();

const within = (rows: readonly unknown[], index: number) =>
  Math.max(0, Math.min(index, rows.length - 1));

const visible = (entries: readonly FsEntry[], { showHidden }: Folders) =>
  showHidden ? entries : entries.filter(({ name }) => !name.startsWith('.'));

function rowsOf(folders: Folders, root: string): FileTreeNode[] {
  if (!folders.treeMode) {
    return visible(folders.entries, folders).map((entry) => ({ entry, depth: 0 }));
  }
  const branch = (entry: FsEntry, above: readonly string[]): FileTreeNode[] => {
    // A folder is not opened inside itself. Otherwise, a link to a folder above could be opened without end.
    const isOpen = entry.isDir && folders.expanded.has(entry.path) && !above.includes(entry.path);
    const inside = visible((isOpen && folders.children.get(entry.path)) || [], folders);
    const way = [...above, entry.path];
    return [{ entry, depth: above.length }, ...inside.flatMap((child) => branch(child, way))];
  };
  return branch({ name: root, path: root, isDir: true }, []);
}
