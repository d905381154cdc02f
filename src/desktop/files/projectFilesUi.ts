import type { ProjectFsEntry, ProjectFsRejection } from '@/files/project-fs/projectFsProtocol';
import type { ProjectFsClientState } from '@/files/project-fs/projectFsState';
import { keptIfSame } from '@/model/value/keptIfSame';

/** What a request loads: "root" is the root of a tree. Any other text is the handle of a folder. */
export type FileTarget = 'root' | (string & {});

export interface ProjectFilesBranch {
  expanded: boolean;
  expandedDirectories: Readonly<Record<string, boolean>>;
  /** The number of the newest running request for each target. */
  pendingTargets: Readonly<Record<string, number>>;
  errors: Readonly<Record<string, ProjectFsRejection>>;
  clientState: TreeState | null;
}

/** The part of a client's state that the rows show, without the chunks of files. */
type TreeState = Pick<ProjectFsClientState, 'availability' | 'leaseId' | 'rootHandle' | 'pages'>;

export interface ProjectFilePreview {
  projectId: string;
  fileHandle: string;
  filename: string;
  requestId: number;
  /** The control that gets the focus back when the preview closes. */
  returnFocusTestId?: string;
  loading: boolean;
  /** The text of a text file. */
  content: string | null;
  /** The address of the bytes, for any other file. */
  data: string | null;
  error: ProjectFsRejection | null;
}

export interface ProjectFilesUiState {
  /** How often another account has signed in. */
  scopeGeneration: number;
  branches: Readonly<Record<string, ProjectFilesBranch>>;
  preview: ProjectFilePreview | null;
}

type BranchAction =
  | { type: 'toggle_group' }
  | { type: 'toggle_directory'; directoryHandle: string }
  | { type: 'request_started'; target: FileTarget; request: number }
  | { type: 'request_ended'; target: FileTarget; request: number; error?: ProjectFsRejection }
  | { type: 'client_state'; state: ProjectFsClientState };

type PreviewAction =
  | {
      type: 'preview_started';
      preview: Omit<ProjectFilePreview, 'loading' | 'content' | 'data' | 'error'>;
    }
  | {
      type: 'preview_ended';
      requestId: number;
      outcome: Partial<Pick<ProjectFilePreview, 'content' | 'data' | 'error'>>;
    }
  | { type: 'preview_closed' };

export type ProjectFilesUiAction =
  | { type: 'reset_scope' }
  | { type: 'remove_project'; projectId: string }
  | PreviewAction
  | (BranchAction & { projectId: string });

const NOT_READ = { loading: false, content: null, data: null, error: null };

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
      const { directoryHandle: handle } = action;
      const isOpen = !expandedDirectories[handle];
      return { ...branch, expandedDirectories: { ...expandedDirectories, [handle]: isOpen } };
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
      const { availability, leaseId, rootHandle, pages } = action.state;
      const clientState = keptIfSame<TreeState>(branch.clientState ?? undefined, {
        // While there is a lease, a loading tree counts as "ready", so that the listed files stay visible
        // during a request.
        availability: leaseId && availability === 'loading' ? 'ready' : availability,
        leaseId,
        rootHandle,
        pages,
      });
      if (clientState === branch.clientState) return branch;
      // When the lease ends, all handles become invalid, so all folders are closed.
      const hasLostLease = !!branch.clientState?.leaseId && !leaseId;
      return {
        ...(hasLostLease ? { ...COLLAPSED, expanded: branch.expanded } : branch),
        clientState,
      };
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
      return { ...state, preview: { ...action.preview, ...NOT_READ, loading: true } };
    case 'preview_ended':
      if (preview?.requestId !== action.requestId) return state;
      return { ...state, preview: { ...preview, ...NOT_READ, ...action.outcome } };
    case 'preview_closed':
      return { ...state, preview: null };
    default: {
      const { projectId } = action;
      const branch = reduceBranch(branches[projectId] ?? COLLAPSED, action);
      const hasPreviewExpired =
        action.type === 'client_state' && !action.state.leaseId && preview?.projectId === projectId;
      if (branch === branches[projectId] && !hasPreviewExpired) return state;
      return {
        ...state,
        branches: { ...branches, [projectId]: branch },
        preview: hasPreviewExpired ? null : preview,
      };
    }
  }
}

export type FileRowStatus =
  'unavailable' | 'offline' | 'permission' | 'loading' | 'error' | 'empty';

export type ProjectFileSidebarRow = { key: string; projectId: string } & (
  | { kind: 'toggle'; expanded: boolean }
  | { kind: 'entry'; entry: ProjectFsEntry; depth: number; expanded: boolean; selected: boolean }
  | { kind: 'more'; directoryHandle: string; depth: number; loading: boolean }
  | {
      kind: 'status';
      status: FileRowStatus;
      retryable: boolean;
      depth: number;
      target: FileTarget;
    }
);

const RETRYABLE = new Set<FileRowStatus>(['offline', 'error']);

/** Returns the rows of one project's file tree. The first row is the heading. */
export function buildProjectFileSidebarRows(
  projectId: string,
  branch: ProjectFilesBranch = COLLAPSED,
  selectedHandle?: string,
): ProjectFileSidebarRow[] {
  const { expanded, clientState, pendingTargets, errors, expandedDirectories } = branch;
  const heading: ProjectFileSidebarRow = {
    kind: 'toggle',
    key: `${projectId}:files`,
    projectId,
    expanded,
  };
  const status = (of: FileRowStatus, depth = 1, target: FileTarget = 'root') =>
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
    if (!clientState) return 'unavailable';
    const { availability, rootHandle, leaseId, pages } = clientState;
    if (availability === 'offline' || availability === 'unavailable') return availability;
    if (availability === 'permission_denied') return 'permission';
    if (!rootHandle || !leaseId) {
      return availability === 'loading' || pendingTargets.root ? 'loading' : 'error';
    }
    const page = pages[rootHandle];
    if (!page) return 'loading';
    return page.entries.length === 0 && page.nextCursor === null ? 'empty' : null;
  }

  function rowsBelow(handle: string, depth: number): ProjectFileSidebarRow[] {
    const page = clientState?.pages[handle];
    const isPending = pendingTargets[handle] !== undefined;
    const failed = errors[handle] ? [status('error', depth, handle)] : [];
    if (!page) return isPending ? [status('loading', depth, handle)] : failed;
    if (page.entries.length === 0 && page.nextCursor === null) {
      return [status('empty', depth, handle)];
    }
    const rows = page.entries.flatMap((entry): ProjectFileSidebarRow[] => {
      const isOpen = entry.kind === 'directory' && !!expandedDirectories[entry.handle];
      const row: ProjectFileSidebarRow = {
        kind: 'entry',
        key: `${projectId}:entry:${entry.handle}`,
        projectId,
        entry,
        depth,
        expanded: isOpen,
        selected: entry.handle === selectedHandle,
      };
      return isOpen ? [row, ...rowsBelow(entry.handle, depth + 1)] : [row];
    });
    if (page.nextCursor !== null) {
      rows.push({
        kind: 'more',
        key: `${projectId}:more:${handle}:${page.nextCursor}`,
        projectId,
        directoryHandle: handle,
        depth,
        loading: isPending,
      });
    }
    return [...rows, ...failed];
  }

  if (!expanded) return [heading];
  const whole = treeStatus();
  if (whole) return [heading, status(whole)];
  return [heading, ...rowsBelow(clientState?.rootHandle ?? '', 1)];
}
