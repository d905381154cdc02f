import { createStore } from 'zustand/vanilla';
import { entriesOfPages } from '@/files/entriesOfPages';
import { singleFlight } from '@/model/async/singleFlight';
import { ProjectFsClient, type RequestProjectFs } from './projectFsClient';
import { MACHINE_OFFLINE, ProjectFsClientError, rejectionOf } from './projectFsError';
import type {
  ProjectFsDirectoryPage,
  ProjectFsEntry,
  ProjectFsReadChunk,
  ProjectFsRejection,
} from './projectFsProtocol';
import type { ProjectFsAvailability, ProjectFsClientState } from './projectFsState';
import type { ProjectFsContext } from './resolveContext';

/** The path of the project's own folder. Every other path begins with a slash: "/src/main.ts". */
export const PROJECT_FOLDER = '';

export const folderOf = (path: string): string => path.slice(0, path.lastIndexOf('/'));

export interface ProjectEntry extends Omit<ProjectFsEntry, 'handle'> {
  path: string;
}

interface ListedFolder {
  entries: readonly ProjectEntry[];
  /** Where the next page begins. Null if all entries are known. */
  nextCursor: number | null;
}

export interface ProjectTreeState {
  availability: Exclude<ProjectFsAvailability, 'loading' | 'error'>;
  /** The folders that were listed, by their paths. */
  folders: Readonly<Record<string, ListedFolder>>;
}

const finalRefusal = (code: string): ProjectFsRejection => ({
  code,
  retryable: false,
  requiredAction: 'none',
});

/** The project has no file or folder with this path. */
const ENTRY_NOT_FOUND = finalRefusal('entry_not_found');

/** Why no request is sent to the machine. */
const REFUSALS = {
  offline: MACHINE_OFFLINE,
  permission_denied: finalRefusal('permission_denied'),
  unavailable: finalRefusal('unavailable'),
};

/** With these codes, the machine refuses a lease that has ended, or a handle that it no longer knows. */
const LEASE_ENDED = new Set(['handle_expired', 'handle_invalid']);

/**
 * Lists and reads the files of one project. Callers name the files by their paths.
 *
 * The machine itself names them by handles, which are valid only under one lease. It ends a lease after a while, for
 * example when the computer sleeps. Then a new lease is opened, the file is found again by its path, and the request is
 * repeated. What was listed stays in the state meanwhile.
 */
export class ProjectPathClient {
  private readonly store = createStore<ProjectTreeState>(() => ({
    availability: 'unavailable',
    folders: {},
  }));
  readonly machineId: string | undefined;
  /** Each lease has its own client. */
  private client: ProjectFsClient;
  private isDisposed = false;

  readonly getState = this.store.getState;
  readonly subscribe = this.store.subscribe;

  constructor(
    private readonly requestProjectFs: RequestProjectFs,
    private context: ProjectFsContext,
  ) {
    this.machineId = context.machine?.id;
    this.client = this.createClient();
  }

  /** Takes newer records of the same account, machine and project. */
  setContext(context: ProjectFsContext): void {
    this.context = context;
    this.client.setContext(context);
  }

  /**
   * Opens a new lease, and lists the project's folder and all open folders again. All other folders are
   * forgotten, so that they are listed when they are opened.
   */
  async open(isOpen: (path: string) => boolean = () => false): Promise<void> {
    const { page } = await this.repeated(this.openLease);
    const open = Object.entries(this.getState().folders).filter(([path]) => isOpen(path));
    this.show(PROJECT_FOLDER, page, Object.fromEntries(open));
    // An outer folder comes before the folders in it, because its page has their handles.
    for (const path of open.map(([path]) => path).sort()) {
      await this.list(path).catch((error) => {
        if (rejectionOf(error) !== ENTRY_NOT_FOUND) throw error;
      });
    }
  }

  /** Lists one page of a folder, and adds its entries to those of earlier pages. */
  async list(path: string, cursor = 0): Promise<void> {
    const page = await this.request(path, (client, directoryHandle) =>
      client.list({ directoryHandle, cursor }),
    );
    this.show(path, page);
  }

  read(path: string, offset: number, limitBytes: number): Promise<ProjectFsReadChunk> {
    return this.request(path, (client, fileHandle) =>
      client.read({ fileHandle, offset, limitBytes, encoding: 'binary' }),
    );
  }

  /** The chunks that were read under the current lease. They may belong to older versions of the file. */
  readBefore(path: string): readonly ProjectFsReadChunk[] {
    const state = this.client.getState();
    return state.reads[knownHandle(state, path) ?? ''] ?? [];
  }

  /** Ends the lease, if there is one. */
  async close(): Promise<void> {
    if (this.client.getState().leaseId) await this.client.close();
  }

  /** Drops all running requests. The lease expires by itself. */
  dispose(): void {
    this.isDisposed = true;
    this.client.dispose();
  }

  private createClient(): ProjectFsClient {
    const client = new ProjectFsClient(this.requestProjectFs);
    client.setContext(this.context);
    const showAvailability = ({ availability: now }: ProjectFsClientState) =>
      this.store.setState({ availability: now === 'loading' || now === 'error' ? 'ready' : now });
    client.subscribe(showAvailability);
    showAvailability(client.getState());
    return client;
  }

  /** Requests that need a new lease at the same time share one. */
  private readonly openLease = singleFlight(() => {
    this.client.dispose();
    this.client = this.createClient();
    const { availability } = this.getState();
    if (availability !== 'ready') {
      throw new ProjectFsClientError(availability, REFUSALS[availability]);
    }
    return this.client.open();
  });

  /** Sends a request about the file or folder at this path. */
  private request<Answer>(
    path: string,
    send: (client: ProjectFsClient, handle: string) => Promise<Answer>,
  ): Promise<Answer> {
    return this.repeated(async () => {
      if (!this.client.getState().leaseId) await this.openLease();
      const { client } = this;
      return send(client, await handleOf(client, path));
    });
  }

  /** Repeats a request if its lease ends before the answer. */
  private async repeated<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    for (let wasRefused = false; !this.isDisposed; ) {
      try {
        return await request();
      } catch (error) {
        // Without a detail, the machine has not refused this request. The client has dropped it, because the lease
        // has ended for another reason, such as a refusal of another request.
        if (error instanceof ProjectFsClientError && !error.detail) continue;
        // A request that the machine refuses is repeated only once.
        if (wasRefused || !LEASE_ENDED.has(rejectionOf(error).code)) throw error;
        wasRefused = true;
      }
    }
    throw new ProjectFsClientError('stale');
  }

  private show(
    path: string,
    { cursor, entries, nextCursor }: ProjectFsDirectoryPage,
    folders = this.getState().folders,
  ): void {
    const before = cursor === 0 ? [] : (folders[path]?.entries ?? []);
    const more = entries.map(({ handle: _, ...entry }) => ({
      ...entry,
      path: `${path}/${entry.name}`,
    }));
    const folder = { entries: entriesOfPages(before, more), nextCursor };
    this.store.setState({ folders: { ...folders, [path]: folder } });
  }
}

/** The handle of a file or folder, if the current lease has listed it. */
function knownHandle(state: ProjectFsClientState, path: string): string | null {
  if (path === PROJECT_FOLDER) return state.rootHandle;
  const folder = folderOf(path);
  const page = state.pages[knownHandle(state, folder) ?? ''];
  return page?.entries.find(({ name }) => `${folder}/${name}` === path)?.handle ?? null;
}

/** Lists the folder of a file page by page, until the file's handle is known. */
async function handleOf(client: ProjectFsClient, path: string): Promise<string> {
  for (let cursor: number | null = 0; ; ) {
    const state = client.getState();
    // The lease has ended since the last answer.
    if (!state.rootHandle) throw new ProjectFsClientError('stale');
    const handle = knownHandle(state, path);
    if (handle) return handle;
    if (cursor === null) throw new ProjectFsClientError('remote', ENTRY_NOT_FOUND);
    const directoryHandle = await handleOf(client, folderOf(path));
    ({ nextCursor: cursor } = await client.list({ directoryHandle, cursor }));
  }
}
