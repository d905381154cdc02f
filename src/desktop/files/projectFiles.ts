import { createStore } from 'zustand/vanilla';
import {
  isStaleRequest,
  MACHINE_OFFLINE,
  ProjectFsClientError,
  rejectionOf,
} from '@/files/project-fs/projectFsError';
import type { ProjectFsRejection } from '@/files/project-fs/projectFsProtocol';
import { PROJECT_FOLDER, type ProjectEntry } from '@/files/project-fs/projectPathClient';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import type { DesktopSavedFile } from '@/platform/desktopHost/files';
import {
  createProjectClients,
  type ProjectClientPorts,
  type ProjectTarget,
} from './projectClients';
import { createProjectFilePreview, type PreviewPorts } from './projectFilePreview';
import {
  createProjectFilesUiState,
  type ProjectFilesUiAction,
  reduceProjectFilesUiState,
} from './projectFilesUi';

export interface ProjectFilesPorts extends PreviewPorts, ProjectClientPorts {
  /** Frees the bytes at an address that `addressOf` has returned. */
  revoke(address: string): void;
}

const runsOn = (machine: string | undefined, sessions: readonly Session[]): string[] =>
  sessions.flatMap(({ machineId, activity }) =>
    machineId === machine && activity ? [activity.runId] : [],
  );

/** The files of all projects on the desktop: a tree of files for each project, and one open file. */
export function createProjectFiles(ports: ProjectFilesPorts) {
  const store = createStore(createProjectFilesUiState);
  const branchOf = (projectId: string) => store.getState().branches[projectId];
  const availabilityOf = (projectId: string) => branchOf(projectId)?.clientState?.availability;

  function dispatch(action: ProjectFilesUiAction): void {
    const shown = store.getState().preview?.data;
    store.setState((state) => reduceProjectFilesUiState(state, action));
    if (shown && store.getState().preview?.data !== shown) ports.revoke(shown);
  }

  const preview = createProjectFilePreview(ports, {
    preview: () => store.getState().preview,
    dispatch,
  });
  const clients = createProjectClients(ports, {
    changed: (projectId, state) => dispatch({ type: 'client_state', projectId, state }),
    projectRemoved: (projectId) => dispatch({ type: 'remove_project', projectId }),
    machineReturned: (target) => branchOf(target.projectId)?.expanded && void openRoot(target),
    connectionReturned: repeatFailed,
    accountChanged: () => dispatch({ type: 'reset_scope' }),
  });
  let requests = 0;

  /** Sends a request about the folder at this path, and shows its progress and failure there. */
  async function run(projectId: string, path: string, work: () => Promise<unknown>): Promise<void> {
    const request = ++requests;
    dispatch({ type: 'request_started', projectId, target: path, request });
    const error = await work().then(
      () => undefined,
      (failure) => (isStaleRequest(failure) ? undefined : rejectionOf(failure)),
    );
    dispatch({ type: 'request_ended', projectId, target: path, request, error });
  }

  /** Lists the project's folder again, and all open folders in it. */
  async function openRoot(target: ProjectTarget): Promise<void> {
    const { projectId } = target;
    const client = clients.of(target);
    if (!client) return;
    await run(projectId, PROJECT_FOLDER, () =>
      client.open((path) => !!branchOf(projectId)?.expandedDirectories[path]),
    );
  }

  /** Repeats what has failed because the machine could not be reached. */
  async function repeatFailed(target: ProjectTarget): Promise<void> {
    const { projectId } = target;
    const isOffline = (error?: ProjectFsRejection | null) => error?.code === MACHINE_OFFLINE.code;
    const shown = store.getState().preview;
    const client = clients.existing(projectId);
    if (client && shown?.projectId === projectId && isOffline(shown.error)) {
      void preview.update(client);
    }
    if (!branchOf(projectId)?.expanded) return;
    if (availabilityOf(projectId) === 'offline') await openRoot(target);
    if (availabilityOf(projectId) !== 'ready') return;
    for (const [path, error] of Object.entries(branchOf(projectId)?.errors ?? {})) {
      if (isOffline(error)) retry(target, path);
    }
  }

  async function list(target: ProjectTarget, path: string, cursor: number) {
    const client = clients.of(target);
    if (client) await run(target.projectId, path, () => client.list(path, cursor));
  }

  const listedFolder = ({ projectId }: ProjectTarget, path: string) =>
    branchOf(projectId)?.clientState?.folders[path];

  function retry(target: ProjectTarget, path: string): void {
    const isReady = availabilityOf(target.projectId) === 'ready';
    const folder = listedFolder(target, path);
    if (isReady && (folder || path !== PROJECT_FOLDER)) {
      void list(target, path, folder?.nextCursor ?? 0);
    } else {
      void openRoot(target);
    }
  }

  async function openFile(
    target: ProjectTarget,
    file: ProjectEntry,
    returnFocusTestId?: string,
  ): Promise<void> {
    const client = clients.of(target);
    if (client && file.kind === 'file') {
      await preview.open(client, target.projectId, file, returnFocusTestId);
    }
  }

  /** After each run of an agent on the open file's machine, the file is read again. */
  const watchRuns = () =>
    useSessionsStore.subscribe(({ sessions }, { sessions: before }) => {
      const client = clients.existing(store.getState().preview?.projectId ?? '');
      if (!client || sessions === before) return;
      const running = runsOn(client.machineId, sessions);
      const hasEnded = runsOn(client.machineId, before).some((run) => !running.includes(run));
      if (hasEnded) void preview.update(client);
    });
  let endWatch = () => {};

  return {
    ...readable(store),

    start(): void {
      clients.start();
      endWatch = watchRuns();
    },
    stop(): void {
      endWatch();
      clients.stop();
      preview.drop();
    },

    toggleFiles(target: ProjectTarget): void {
      dispatch({ type: 'toggle_group', projectId: target.projectId });
      if (branchOf(target.projectId)?.expanded) void openRoot(target);
    },

    refresh(target: ProjectTarget): void {
      const { projectId } = target;
      if (!branchOf(projectId)?.expanded) return;
      if (store.getState().preview?.projectId === projectId) preview.close();
      clients
        .existing(projectId)
        ?.close()
        .catch(() => {});
      void openRoot(target);
    },

    toggleDirectory(target: ProjectTarget, path: string): void {
      const { projectId } = target;
      dispatch({ type: 'toggle_directory', projectId, path });
      const isOpen = branchOf(projectId)?.expandedDirectories[path];
      if (isOpen && !listedFolder(target, path)) void list(target, path, 0);
    },

    loadMore(target: ProjectTarget, path: string): void {
      const cursor = listedFolder(target, path)?.nextCursor;
      if (cursor != null) void list(target, path, cursor);
    },

    retry,
    openFile,

    retryPreview(): void {
      const shown = store.getState().preview;
      const context = shown && clients.contextOf(shown.projectId);
      if (!context) return;
      const target = { projectId: shown.projectId, machineId: context.machine.id };
      void openFile(target, shown.file, shown.returnFocusTestId);
    },

    closePreview: preview.close,
    dropPreview: preview.drop,

    async downloadPreview(): Promise<DesktopSavedFile | null> {
      const shown = store.getState().preview;
      if (!shown || (shown.content ?? shown.data) === null) return null;
      const client = clients.existing(shown.projectId);
      if (!client) throw new ProjectFsClientError('unavailable');
      return preview.save(client, shown);
    },
  };
}

export type ProjectFiles = ReturnType<typeof createProjectFiles>;
