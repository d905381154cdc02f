import { createStore } from 'zustand/vanilla';
import {
  isStaleRequest,
  ProjectFsClientError,
  rejectionOf,
} from '@/files/project-fs/projectFsError';
import type { ProjectFsEntry } from '@/files/project-fs/projectFsProtocol';
import { readable } from '@/model/screen/screenModel';
import type { DesktopSavedFile } from '@/platform/desktopHost/files';
import {
  createProjectClients,
  type ProjectClientPorts,
  type ProjectTarget,
} from './projectClients';
import { createProjectFilePreview, type PreviewPorts } from './projectFilePreview';
import {
  createProjectFilesUiState,
  type FileTarget,
  type ProjectFilesUiAction,
  reduceProjectFilesUiState,
} from './projectFilesUi';

export interface ProjectFilesPorts extends PreviewPorts, ProjectClientPorts {}

/** The files of all projects on the desktop: a tree of files for each project, and one open file. */
export function createProjectFiles(ports: ProjectFilesPorts) {
  const store = createStore(createProjectFilesUiState);
  const dispatch = (action: ProjectFilesUiAction) =>
    store.setState((state) => reduceProjectFilesUiState(state, action));
  const branchOf = (projectId: string) => store.getState().branches[projectId];

  const preview = createProjectFilePreview(ports, {
    preview: () => store.getState().preview,
    dispatch,
  });
  const clients = createProjectClients(ports, {
    changed: (projectId, state) => dispatch({ type: 'client_state', projectId, state }),
    projectRemoved: (projectId) => dispatch({ type: 'remove_project', projectId }),
    machineReturned: (target) => branchOf(target.projectId)?.expanded && void openRoot(target),
    accountChanged() {
      preview.releaseBytes();
      dispatch({ type: 'reset_scope' });
    },
  });
  let requests = 0;

  async function run(
    projectId: string,
    target: FileTarget,
    work: () => Promise<unknown>,
  ): Promise<void> {
    const request = ++requests;
    dispatch({ type: 'request_started', projectId, target, request });
    const error = await work().then(
      () => undefined,
      (failure) => (isStaleRequest(failure) ? undefined : rejectionOf(failure)),
    );
    dispatch({ type: 'request_ended', projectId, target, request, error });
  }

  async function openRoot(target: ProjectTarget): Promise<void> {
    const client = clients.of(target);
    const availability = client?.getState().availability;
    // In all other states, such as "offline", a row in the tree explains why there are no files.
    if (!client || (availability !== 'ready' && availability !== 'error')) return;
    await run(target.projectId, 'root', () => client.open());
  }

  async function list(target: ProjectTarget, directoryHandle: string, cursor: number) {
    const client = clients.of(target);
    if (!client) return;
    await run(target.projectId, directoryHandle, () => client.list({ directoryHandle, cursor }));
  }

  const pageOf = ({ projectId }: ProjectTarget, handle: string) =>
    branchOf(projectId)?.clientState?.pages[handle];

  async function openFile(
    target: ProjectTarget,
    entry: ProjectFsEntry,
    returnFocusTestId?: string,
  ): Promise<void> {
    const client = clients.of(target);
    if (entry.kind !== 'file' || !client?.getState().leaseId) return;
    await preview.open(client, target.projectId, entry, returnFocusTestId);
  }

  return {
    ...readable(store),

    start: clients.start,
    stop(): void {
      clients.stop();
      preview.releaseBytes();
    },

    toggleFiles(target: ProjectTarget): void {
      dispatch({ type: 'toggle_group', projectId: target.projectId });
      if (branchOf(target.projectId)?.expanded) void openRoot(target);
    },

    /**
     * Ends the lease, so that the machine's temporary ids of the files become invalid. Then requests the
     * files again.
     */
    refresh(target: ProjectTarget): void {
      const { projectId } = target;
      if (!branchOf(projectId)?.expanded) return;
      if (store.getState().preview?.projectId === projectId) preview.close();
      const client = clients.existing(projectId);
      if (client?.getState().leaseId) client.close().catch(() => {});
      clients.drop(projectId);
      void openRoot(target);
    },

    toggleDirectory(target: ProjectTarget, directoryHandle: string): void {
      const { projectId } = target;
      dispatch({ type: 'toggle_directory', projectId, directoryHandle });
      const isOpen = branchOf(projectId)?.expandedDirectories[directoryHandle];
      if (isOpen && !pageOf(target, directoryHandle)) void list(target, directoryHandle, 0);
    },

    loadMore(target: ProjectTarget, directoryHandle: string): void {
      const cursor = pageOf(target, directoryHandle)?.nextCursor;
      if (cursor != null) void list(target, directoryHandle, cursor);
    },

    retry(target: ProjectTarget, failed: FileTarget): void {
      const state = clients.existing(target.projectId)?.getState();
      if (failed !== 'root' && state?.leaseId) {
        void list(target, failed, pageOf(target, failed)?.nextCursor ?? 0);
        return;
      }
      // A new client checks again whether the machine is online.
      if (state?.availability === 'offline') clients.drop(target.projectId);
      void openRoot(target);
    },

    openFile,

    retryPreview(): void {
      const shown = store.getState().preview;
      const context = shown && clients.contextOf(shown.projectId);
      if (!context) return;
      const { projectId, fileHandle: handle, filename: name, returnFocusTestId } = shown;
      const target = { projectId, machineId: context.machine.id };
      void openFile(target, { kind: 'file', handle, name }, returnFocusTestId);
    },

    closePreview: preview.close,
    dropPreview: preview.drop,

    async downloadPreview(): Promise<DesktopSavedFile | null> {
      const shown = store.getState().preview;
      if (!shown || shown.loading || shown.error) return null;
      const client = clients.existing(shown.projectId);
      if (!client?.getState().leaseId) throw new ProjectFsClientError('unavailable');
      return preview.save(client, shown);
    },
  };
}

export type ProjectFiles = ReturnType<typeof createProjectFiles>;
