import { createStore } from 'zustand/vanilla';
import { getPreviewFileType, isDrawnFromBytes } from '@/files/fileTypes';
import { PROJECT_PREVIEW_MAX_BYTES } from '@/files/project-fs/decodeBase64Chunks';
import { ProjectFsClient, type RequestProjectFs } from '@/files/project-fs/projectFsClient';
import {
  PROTOCOL_ERROR,
  ProjectFsClientError,
  READ_TOO_LARGE,
} from '@/files/project-fs/projectFsError';
import type {
  ProjectFsEntry,
  ProjectFsReadChunk,
  ProjectFsRejection,
} from '@/files/project-fs/projectFsProtocol';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { base64ToBytes } from '@/model/text/base64';
import type { DesktopSavedFile, saveDesktopFileStream } from '@/platform/desktopHost/files';
import {
  createProjectFilesUiState,
  type FileTarget,
  type ProjectFilesUiAction,
  reduceProjectFilesUiState,
} from './projectFilesUi';

const CHUNK_BYTES = 262_144;

const IO_ERROR: ProjectFsRejection = {
  code: 'io_error',
  retryable: true,
  requiredAction: 'retry',
};

export interface ProjectTarget {
  projectId: string;
  machineId: string;
}

export interface ProjectFilesPorts {
  request: RequestProjectFs;
  /** The account that the host keeps. */
  accountId(): string | null;
  subscribeAccount(listener: () => void): () => void;
  saveStream: typeof saveDesktopFileStream;
  addressOf(file: Blob): string;
  revoke(address: string): void;
  /** Gives the focus back to what had opened the preview. */
  focus(testId: string): void;
}

/** Each piece becomes a blob by itself: taking over a whole file at once would stop the window. */
const pieceOf = ({ dataBase64 }: ProjectFsReadChunk) => new Blob([base64ToBytes(dataBase64)]);

const isStale = (error: unknown) => error instanceof ProjectFsClientError && error.kind === 'stale';

const rejectionOf = (error: unknown): ProjectFsRejection =>
  (error instanceof ProjectFsClientError && error.detail) || IO_ERROR;

/**
 * The files of all projects of the desktop: a tree for each, and one file that is looked at. Each
 * project has a client of its own, which ends with its machine, its project and the account.
 */
export function createProjectFiles(ports: ProjectFilesPorts) {
  const store = createStore(createProjectFilesUiState);
  const dispatch = (action: ProjectFilesUiAction) =>
    store.setState((state) => reduceProjectFilesUiState(state, action));
  const branchOf = (projectId: string) => store.getState().branches[projectId];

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
      (failure) => (isStale(failure) ? undefined : rejectionOf(failure)),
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
      forgetBytes();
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

  let bytesAddress: string | null = null;
  function forgetBytes(): void {
    if (bytesAddress) ports.revoke(bytesAddress);
    bytesAddress = null;
  }

  /** The whole file, piece by piece: in one go, a large one would stop the window. */
  async function readWhole(
    client: ProjectFsClient,
    { handle, size = 0 }: ProjectFsEntry,
    isCurrent: () => boolean,
  ): Promise<Blob> {
    const held = client.getState().reads[handle] ?? [];
    const parts = held.map(pieceOf);
    let next = held.length > 0 ? (held.at(-1)?.nextOffset ?? null) : 0;
    let totalSize = held[0]?.totalSize ?? size;
    while (next !== null) {
      if (totalSize > PROJECT_PREVIEW_MAX_BYTES) {
        throw new ProjectFsClientError('remote', READ_TOO_LARGE);
      }
      const chunk = await client.read({
        fileHandle: handle,
        offset: next,
        limitBytes: CHUNK_BYTES,
        encoding: 'binary',
      });
      if (!isCurrent()) throw new ProjectFsClientError('stale');
      parts.push(pieceOf(chunk));
      ({ nextOffset: next, totalSize } = chunk);
    }
    const whole = new Blob(parts);
    if (whole.size !== totalSize) throw new ProjectFsClientError('protocol', PROTOCOL_ERROR);
    return whole;
  }

  async function openFile(
    target: ProjectTarget,
    entry: ProjectFsEntry,
    returnFocusTestId?: string,
  ): Promise<void> {
    const client = clientOf(target);
    if (entry.kind !== 'file' || !client?.getState().leaseId) return;
    const requestId = ++requests;
    const isCurrent = () => store.getState().preview?.requestId === requestId;
    forgetBytes();
    dispatch({
      type: 'preview_started',
      preview: {
        projectId: target.projectId,
        fileHandle: entry.handle,
        filename: entry.name,
        requestId,
        returnFocusTestId,
      },
    });
    const end = (outcome: Extract<ProjectFilesUiAction, { type: 'preview_ended' }>['outcome']) =>
      dispatch({ type: 'preview_ended', requestId, outcome });
    try {
      const whole = await readWhole(client, entry, isCurrent);
      const type = getPreviewFileType(entry.name);
      const isText = type !== 'unknown' && !isDrawnFromBytes(type);
      if (isText) return end({ content: await whole.text() });
      if (!isCurrent()) return;
      bytesAddress = ports.addressOf(whole);
      end({ data: bytesAddress });
    } catch (error) {
      if (!isStale(error)) end({ error: rejectionOf(error) });
    }
  }

  function closePreview(): void {
    const { preview } = store.getState();
    forgetBytes();
    dispatch({ type: 'preview_closed' });
    if (preview?.returnFocusTestId) ports.focus(preview.returnFocusTestId);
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
      forgetBytes();
    },

    toggleFiles(target: ProjectTarget): void {
      dispatch({ type: 'toggle_group', projectId: target.projectId });
      if (branchOf(target.projectId)?.expanded) void openRoot(target);
    },

    /** Lets the lease go and asks for everything anew. */
    refresh(target: ProjectTarget): void {
      const { projectId } = target;
      if (!branchOf(projectId)?.expanded) return;
      if (store.getState().preview?.projectId === projectId) closePreview();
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
      const { preview } = store.getState();
      const context = preview && contextOf(preview.projectId);
      if (!context) return;
      const { projectId, fileHandle: handle, filename: name, returnFocusTestId } = preview;
      const target = { projectId, machineId: context.machine.id };
      void openFile(target, { kind: 'file', handle, name }, returnFocusTestId);
    },

    closePreview,

    /** Reads the file once more, straight to where the person saves it; null when they don't. */
    async downloadPreview(): Promise<DesktopSavedFile | null> {
      const { preview } = store.getState();
      if (!preview || preview.loading || preview.error) return null;
      const { projectId, requestId, fileHandle, filename } = preview;
      const client = clients.get(projectId);
      if (!client?.getState().leaseId) throw new ProjectFsClientError('unavailable');
      const isCurrent = () => store.getState().preview?.requestId === requestId;
      return ports.saveStream(
        filename,
        async (offset, limitBytes) => {
          const chunk = await client.read({ fileHandle, offset, limitBytes, encoding: 'binary' });
          return { ...chunk, bytes: base64ToBytes(chunk.dataBase64) };
        },
        { isCurrent },
      );
    },
  };
}

export type ProjectFiles = ReturnType<typeof createProjectFiles>;
