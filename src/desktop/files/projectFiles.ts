import { createStore } from 'zustand/vanilla';
import { ProjectFsClient, type RequestProjectFs } from '@/files/project-fs/projectFsClient';
import {
  isStaleRequest,
  ProjectFsClientError,
  rejectionOf,
} from '@/files/project-fs/projectFsError';
import type { ProjectFsEntry } from '@/files/project-fs/projectFsProtocol';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import type { DesktopSavedFile } from '@/platform/desktopHost/files';
import { createProjectFilePreview, type PreviewPorts } from './projectFilePreview';
import {
  createProjectFilesUiState,
  type FileTarget,
  type ProjectFilesUiAction,
  reduceProjectFilesUiState,
} from './projectFilesUi';

export interface ProjectTarget {
  projectId: string;
  machineId: string;
}

export interface ProjectFilesPorts extends PreviewPorts {
  request: RequestProjectFs;
  /** The account that the host keeps. */
  accountId(): string | null;
  subscribeAccount(listener: () => void): () => void;
}

/**
 * The files of all projects of the desktop: a tree for each, and one file that is looked at. Each
 * project has a client of its own, which ends with its machine, its project and the account.
 */
export function createProjectFiles(ports: ProjectFilesPorts) {
  const store = createStore(createProjectFilesUiState);
  const dispatch = (action: ProjectFilesUiAction) =>
    store.setState((state) => reduceProjectFilesUiState(state, action));
  const branchOf = (projectId: string) => store.getState().branches[projectId];

  const preview = createProjectFilePreview(ports, {
    preview: () => store.getState().preview,
    dispatch,
  });
  const clients = new Map<string, ProjectFsClient>();
  let accountId = ports.accountId();
  let authGeneration = 0;
  let requests = 0;
  let ends: (() => void)[] = [];

  function contextOf(projectId: string) {
    const project = useProjectsStore.getState().projects.find(({ id }) => id === projectId);
    const machine = useMachinesStore
      .getState()
      .machines.find(({ id }) => id === project?.machineId);
    return project && machine ? { accountId, authGeneration, machine, project } : null;
  }

  function drop(projectId: string): void {
    clients.get(projectId)?.dispose();
    clients.delete(projectId);
  }

  function clientOf({ projectId, machineId }: ProjectTarget): ProjectFsClient | null {
    const held = clients.get(projectId);
    if (held) return held;
    const context = contextOf(projectId);
    if (context?.machine.id !== machineId) return null;
    const client = new ProjectFsClient(ports.request);
    clients.set(projectId, client);
    client.subscribe((state) => dispatch({ type: 'client_state', projectId, state }));
    client.setContext(context);
    dispatch({ type: 'client_state', projectId, state: client.getState() });
    return client;
  }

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
    const client = clientOf(target);
    const availability = client?.getState().availability;
    // Any other state says by itself why there is nothing.
    if (!client || (availability !== 'ready' && availability !== 'error')) return;
    await run(target.projectId, 'root', () => client.open());
  }

  async function list(target: ProjectTarget, directoryHandle: string, cursor: number) {
    const client = clientOf(target);
    if (!client) return;
    await run(target.projectId, directoryHandle, () => client.list({ directoryHandle, cursor }));
  }

  const pageOf = ({ projectId }: ProjectTarget, handle: string) =>
    branchOf(projectId)?.clientState?.pages[handle];

  /** Machines and projects have changed: who went takes its files along, and who is back shows them. */
  function follow(): void {
    if (ports.accountId() !== accountId) {
      accountId = ports.accountId();
      authGeneration += 1;
      for (const projectId of [...clients.keys()]) drop(projectId);
      preview.forgetBytes();
      dispatch({ type: 'reset_scope' });
      return;
    }
    for (const [projectId, client] of [...clients]) {
      const context = contextOf(projectId);
      if (!context) {
        drop(projectId);
        dispatch({ type: 'remove_project', projectId });
        continue;
      }
      const before = client.getState().availability;
      client.setContext(context);
      const { availability } = client.getState();
      const isBack = before !== 'ready' && availability === 'ready';
      if (isBack && branchOf(projectId)?.expanded && !client.getState().leaseId) {
        void openRoot({ projectId, machineId: context.machine.id });
      }
    }
  }

  async function openFile(
    target: ProjectTarget,
    entry: ProjectFsEntry,
    returnFocusTestId?: string,
  ): Promise<void> {
    const client = clientOf(target);
    if (entry.kind !== 'file' || !client?.getState().leaseId) return;
    await preview.open(client, target.projectId, entry, returnFocusTestId);
  }

  return {
    ...readable(store),

    start(): void {
      ends = [
        ports.subscribeAccount(follow),
        useMachinesStore.subscribe(follow),
        useProjectsStore.subscribe(follow),
      ];
      follow();
    },
    stop(): void {
      for (const end of ends.splice(0)) end();
      for (const projectId of [...clients.keys()]) drop(projectId);
      preview.forgetBytes();
    },

    toggleFiles(target: ProjectTarget): void {
      dispatch({ type: 'toggle_group', projectId: target.projectId });
      if (branchOf(target.projectId)?.expanded) void openRoot(target);
    },

    /** Lets the lease go and asks for everything anew. */
    refresh(target: ProjectTarget): void {
      const { projectId } = target;
      if (!branchOf(projectId)?.expanded) return;
      if (store.getState().preview?.projectId === projectId) preview.close();
      const client = clients.get(projectId);
      if (client?.getState().leaseId) client.close().catch(() => {});
      drop(projectId);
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
      const state = clients.get(target.projectId)?.getState();
      if (failed !== 'root' && state?.leaseId) {
        void list(target, failed, pageOf(target, failed)?.nextCursor ?? 0);
        return;
      }
      if (state?.availability === 'offline') drop(target.projectId);
      void openRoot(target);
    },

    openFile,

    retryPreview(): void {
      const shown = store.getState().preview;
      const context = shown && contextOf(shown.projectId);
      if (!context) return;
      const { projectId, fileHandle: handle, filename: name, returnFocusTestId } = shown;
      const target = { projectId, machineId: context.machine.id };
      void openFile(target, { kind: 'file', handle, name }, returnFocusTestId);
    },

    closePreview: preview.close,

    async downloadPreview(): Promise<DesktopSavedFile | null> {
      const shown = store.getState().preview;
      if (!shown || shown.loading || shown.error) return null;
      const client = clients.get(shown.projectId);
      if (!client?.getState().leaseId) throw new ProjectFsClientError('unavailable');
      return preview.save(client, shown);
    },
  };
}

export type ProjectFiles = ReturnType<typeof createProjectFiles>;
