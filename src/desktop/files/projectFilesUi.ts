import type { ProjectFsReadChunk, ProjectFsRejection } from '@/files/project-fs/projectFsProtocol';
import {
  PROJECT_FOLDER,
  type ProjectEntry,
  type ProjectTreeState,
} from '@/files/project-fs/projectPathClient';
import { keptIfSame } from '@/model/value/keptIfSame';

/** Folders are named by their paths in the project. */
export interface ProjectFilesBranch {
  expanded: boolean;
  expandedDirectories: Readonly<Record<string, boolean>>;
  /** The number of the newest running request for each folder. */
  pendingTargets: Readonly<Record<string, number>>;
  errors: Readonly<Record<string, ProjectFsRejection>>;
  clientState: ProjectTreeState | null;
}

export interface ProjectFilePreview {
  projectId: string;
  file: ProjectEntry;
  requestId: number;
  /** The control that gets the focus back when the preview closes. */
  returnFocusTestId?: string;
  loading: boolean;
  /** The text of a text file. */
  content: string | null;
  /** The address of the bytes, for any other file. */
  data: string | null;
  /** What was read. If the next read returns the same, the file is not drawn again. */
  chunks: readonly ProjectFsReadChunk[];
  /** Why the newest version is not shown. An earlier version may be shown instead. */
  error: ProjectFsRejection | null;
}

export type ReadFile = Pick<ProjectFilePreview, 'chunks' | 'content' | 'data' | 'error'>;

export interface ProjectFilesUiState {
  /** How often another account has signed in. */
  scopeGeneration: number;
  branches: Readonly<Record<string, ProjectFilesBranch>>;
  preview: ProjectFilePreview | null;
}

type BranchAction =
  | { type: 'toggle_group' }
  | { type: 'toggle_directory'; path: string }
  | { type: 'request_started'; target: string; request: number }
  | { type: 'request_ended'; target: string; request: number; error?: ProjectFsRejection }
  | { type: 'client_state'; state: ProjectTreeState };

type PreviewAction =
  | { type: 'preview_started'; preview: Omit<ProjectFilePreview, 'loading'> }
  | { type: 'preview_succeeded'; requestId: number; read: ReadFile }
  | { type: 'preview_failed'; requestId: number; error: ProjectFsRejection }
  | { type: 'preview_closed' };

export type ProjectFilesUiAction =
  | { type: 'reset_scope' }
  | { type: 'remove_project'; projectId: string }
  | PreviewAction
  | (BranchAction & { projectId: string });

export const NOT_READ: ReadFile = { chunks: [], content: null, data: null, error: null };

export const createProjectFilesUiState = (): ProjectFilesUiState => ({
  scopeGeneration: 0,
  branches: {},
  preview: null,
});

const COLLAPSED: ProjectFilesBranch = {
  expanded: false,
  expandedDirectories: {},
  pendingTargets: {},
  errors: {},
  clientState: null,
};

const without = <Value>(record: Readonly<Record<string, Value>>, key: string) => {
  const { [key]: _, ...rest } = record;
  return rest;
};

function reduceBranch(branch: ProjectFilesBranch, action: BranchAction): ProjectFilesBranch {
  const { expandedDirectories, pendingTargets, errors } = branch;
  switch (action.type) {
    case 'toggle_group':
      return { ...branch, expanded: !branch.expanded };
    case 'toggle_directory': {
      const { path } = action;
      const isOpen = !expandedDirectories[path];
      return { ...branch, expandedDirectories: { ...expandedDirectories, [path]: isOpen } };
    }
    case 'request_started': {
      const { target, request } = action;
      return {
        ...branch,
        pendingTargets: { ...pendingTargets, [target]: request },
        errors: without(errors, target),
      };
    }
    case 'request_ended': {
      const { target, request, error } = action;
      // Ignored, because a newer request for the same target is still running.
      if (pendingTargets[target] !== request) return branch;
      return {
        ...branch,
        pendingTargets: without(pendingTargets, target),
        errors: error ? { ...errors, [target]: error } : errors,
      };
    }
    case 'client_state': {
      const clientState = keptIfSame(branch.clientState ?? undefined, action.state);
      return clientState === branch.clientState ? branch : { ...branch, clientState };
    }
  }
}

export function reduceProjectFilesUiState(
  state: ProjectFilesUiState,
  action: ProjectFilesUiAction,
): ProjectFilesUiState {
  const { branches, preview } = state;
  switch (action.type) {
    case 'reset_scope':
      return { ...createProjectFilesUiState(), scopeGeneration: state.scopeGeneration + 1 };
    case 'remove_project':
      return {
        ...state,
        branches: without(branches, action.projectId),
        preview: preview?.projectId === action.projectId ? null : preview,
      };
    case 'preview_started':
      return { ...state, preview: { ...action.preview, loading: true } };
    case 'preview_succeeded':
      if (preview?.requestId !== action.requestId) return state;
      return { ...state, preview: { ...preview, loading: false, ...action.read } };
    case 'preview_failed': {
      const { requestId, error } = action;
      if (preview?.requestId !== requestId) return state;
      // If a retry could succeed, the earlier version stays visible. Otherwise the error replaces it.
      const read = error.retryable ? {} : NOT_READ;
      return { ...state, preview: { ...preview, ...read, loading: false, error } };
    }
    case 'preview_closed':
      return { ...state, preview: null };
    default: {
      const { projectId } = action;
      const before = branches[projectId] ?? COLLAPSED;
      const branch = reduceBranch(before, action);
      if (branch === before) return state;
      const isForbidden =
        action.type === 'client_state' && action.state.availability === 'permission_denied';
      // While the open file is being read, it stays: the failure of this request will replace it.
      const closesPreview = isForbidden && preview?.projectId === projectId && !preview.loading;
      return {
        ...state,
        branches: { ...branches, [projectId]: branch },
        preview: closesPreview ? null : preview,
      };
    }
  }
}

export type FileRowStatus =
  'unavailable' | 'offline' | 'permission' | 'loading' | 'error' | 'empty';

export type ProjectFileSidebarRow = { key: string; projectId: string } & (
  | { kind: 'toggle'; expanded: boolean }
  | { kind: 'entry'; entry: ProjectEntry; depth: number; expanded: boolean; selected: boolean }
  | { kind: 'more'; path: string; depth: number; loading: boolean }
  | {
      kind: 'status';
      status: FileRowStatus;
      retryable: boolean;
      depth: number;
      target: string;
    }
);

const RETRYABLE = new Set<FileRowStatus>(['offline', 'error']);

/** Returns the rows of one project's file tree. The first row is the heading. */
export function buildProjectFileSidebarRows(
  projectId: string,
  branch: ProjectFilesBranch = COLLAPSED,
  selectedPath?: string,
): ProjectFileSidebarRow[] {
  const { expanded, clientState, pendingTargets, errors, expandedDirectories } = branch;
  const heading: ProjectFileSidebarRow = {
    kind: 'toggle',
    key: `${projectId}:files`,
    projectId,
    expanded,
  };
  const status = (of: FileRowStatus, depth = 1, target = PROJECT_FOLDER) =>
    ({
      kind: 'status',
      key: `${projectId}:status:${target}:${of}`,
      projectId,
      status: of,
      retryable: RETRYABLE.has(of),
      depth,
      target,
    }) satisfies ProjectFileSidebarRow;

  function treeStatus(): FileRowStatus | null {
    const availability = clientState?.availability ?? 'unavailable';
    if (availability === 'ready') return null;
    return availability === 'permission_denied' ? 'permission' : availability;
  }

  function rowsBelow(path: string, depth: number): ProjectFileSidebarRow[] {
    const folder = clientState?.folders[path];
    const isPending = pendingTargets[path] !== undefined;
    if (!folder) return [status(isPending ? 'loading' : 'error', depth, path)];
    const failed = errors[path] ? [status('error', depth, path)] : [];
    if (folder.entries.length === 0 && folder.nextCursor === null) {
      return [status('empty', depth, path)];
    }
    const rows = folder.entries.flatMap((entry): ProjectFileSidebarRow[] => {
      const isOpen = entry.kind === 'directory' && !!expandedDirectories[entry.path];
      const row: ProjectFileSidebarRow = {
        kind: 'entry',
        key: `${projectId}:entry:${entry.path}`,
        projectId,
        entry,
        depth,
        expanded: isOpen,
        selected: entry.path === selectedPath,
      };
      return isOpen ? [row, ...rowsBelow(entry.path, depth + 1)] : [row];
    });
    if (folder.nextCursor !== null) {
      rows.push({
        kind: 'more',
        key: `${projectId}:more:${path}:${folder.nextCursor}`,
        projectId,
        path,
        depth,
        loading: isPending,
      });
    }
    return [...rows, ...failed];
  }

  if (!expanded) return [heading];
  const whole = treeStatus();
  if (whole) return [heading, status(whole)];
  return [heading, ...rowsBelow(PROJECT_FOLDER, 1)];
}
